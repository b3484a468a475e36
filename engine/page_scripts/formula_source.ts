import { mathMlOfDrawing } from './drawn_mathml.ts'
import { texOfMathMl } from './mathml_tex.ts'

/** What typesetters draw a formula in. */
export const drawnFormula = `.katex, .mwe-math-element, mjx-container, .MathJax, .MathJax_CHTML, .MathJax_SVG`

const formulas = `math, ${drawnFormula}`

export const hasFormula = (element: Element) => element.querySelector(formulas) !== null

/** Some hold links, or blanks to fill in: those are more. */
export const isFormula = (element: Element) =>
  element.matches(formulas) && !element.querySelector('a[href], button, input, select, textarea')

/** Its TeX, as the page keeps it or as the drawing says: the letters alone make Coulomb's law F=q1q24πε0rr3. */
export function sourceOfFormula(drawing: Element): string | undefined {
  const formula = drawing.localName === 'math' ? drawing : drawing.querySelector('math')
  const drawn = formula ?? mathMlOfDrawing(drawing)
  const sources = [
    (formula ?? drawing.querySelector('[data-latex]'))?.getAttribute('data-latex'),
    formula?.querySelector('annotation[encoding="application/x-tex"]')?.textContent,
    formula?.getAttribute('alttext'),
    drawn && texOfMathMl(drawn),
  ]
  return sources.find((source) => source?.trim())?.trim()
}

export function wordsWithFormulas(node: Node): string {
  if (node instanceof Text) return node.data
  if (!(node instanceof Element) || node.matches('select, textarea') || !node.checkVisibility()) return ''
  const source = isFormula(node) && sourceOfFormula(node)
  return source || [...node.childNodes].map(wordsWithFormulas).join('')
}
