import { drawnFormula, sourceOfFormula } from '../../formula_source.ts'
import { texOfMathMl } from '../../mathml_tex.ts'

const displayed = `.katex-display, mjx-container[display="true"], .MathJax_Display, .MJXc-display, .MathJax_SVG_Display`
const pictures = 'img:is(.latex, .tex, .math, [class^="mwe-math-fallback"])[alt]'

/**
 * Typesetters draw a formula from many small elements or as an image, and hide its source beside that. Only one `math`
 * with its source as TeX stays of each.
 */
export function keepFormulas(page: Document): void {
  for (const source of page.querySelectorAll('script[type^="math/tex"]')) {
    const frame = page.getElementById(`${source.id}-Frame`)
    // Not drawn yet: then the page may still show the source itself.
    if (!frame) continue
    const isDisplayed = /mode\s*=\s*display/.test(source.getAttribute('type') ?? '')
    const formula = formulaOf(page, source.textContent, isDisplayed)
    const drawing = frame.querySelector('math')
    if (drawing) formula.setAttribute('alttext', texOfMathMl(drawing))
    // Some only give names to what follows.
    if (drawing?.childElementCount === 0) frame.remove()
    else frame.replaceWith(formula)
  }
  for (const formula of page.querySelectorAll('math')) {
    const around = formula.closest(drawnFormula)
    if (formula.closest(displayed)) formula.setAttribute('display', 'block')
    // Also beside a source: that may use names of the page's own.
    if (!formula.getAttribute('alttext')?.trim()) formula.setAttribute('alttext', texOfMathMl(formula))
    around?.replaceWith(formula)
  }
  for (const formula of page.querySelectorAll('mjx-container')) {
    const source = sourceOfFormula(formula)
    if (source) formula.replaceWith(formulaOf(page, source, formula.matches(displayed)))
  }
  for (const picture of page.querySelectorAll(pictures)) {
    const source = picture.getAttribute('alt')?.replace(/^\$+|\$+$/g, '') ?? ''
    if (/[\\^_=]|^.$/.test(source)) picture.replaceWith(formulaOf(page, source, false))
  }
  for (const preview of page.querySelectorAll('.MathJax_Preview')) preview.remove()
}

/** Its source is its text too: what finds articles takes a formula without text for nothing. */
function formulaOf(page: Document, source: string, isDisplayed: boolean): Element {
  const formula = page.createElementNS('http://www.w3.org/1998/Math/MathML', 'math')
  for (const name of ['data-latex', 'alttext']) formula.setAttribute(name, source)
  if (isDisplayed) formula.setAttribute('display', 'block')
  formula.textContent = source
  return formula
}
