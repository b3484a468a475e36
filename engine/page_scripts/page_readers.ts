import type { PageReaders } from '../../protocol/page_readers.ts'

/**
 * From the text that stands around this one. It is evaluated where nothing can be changed, and there the engine also refuses
 * `matches`, `closest`, `classList`, `getPropertyValue` and adopted sheets.
 */
declare const vexlanReaders: Partial<PageReaders>

const longestText = 80
const mostRules = 30

vexlanReaders.elements = ({ selector, words, limit }) => {
  const wanted = words?.toLowerCase()
  const all = [...document.querySelectorAll(selector)]
  const found = all.filter((element) => !wanted || ownText(element).toLowerCase().includes(wanted))
  return { count: found.length, elements: found.slice(0, limit).map(describe) }
}

vexlanReaders.styles = ({ selector, properties }) => {
  const element = document.querySelector(selector)
  if (!element) return { failure: 'nothing matches' }
  const computed = getComputedStyle(element)
  const rules: string[] = []
  for (const sheet of document.styleSheets) {
    // Those of other sites can't be read.
    const own = rulesOf(sheet)
    if (own) collect(own, element, properties, rules)
  }
  return {
    element: describe(element),
    computed: properties.map((name) => `${name}: ${valueIn(computed, name)}`),
    inline: element.getAttribute('style') ?? '',
    rules: rules.slice(-mostRules),
  }
}

vexlanReaders.layout = () => {
  const { clientWidth: width, clientHeight: height } = document.documentElement
  const elements = document.body ? [...document.body.querySelectorAll('*')].slice(0, 5000) : []
  const wide: string[] = []
  const covering: string[] = []
  const sizes: Record<string, number> = {}
  for (const element of elements) {
    const box = element.getBoundingClientRect()
    if (box.width === 0 || box.height === 0) continue
    const style = getComputedStyle(element)
    if (style.visibility === 'hidden' || style.opacity === '0') continue
    if (box.right > width + 1 && box.left < width && wide.length < 12) wide.push(describe(element))
    const floats = style.position === 'fixed' || style.position === 'sticky'
    const share = (Math.min(box.width, width) * Math.min(box.height, height)) / (width * height)
    if (floats && covering.length < 12)
      covering.push(`${describe(element)}, covers ${Math.round(share * 100)} %`)
    const text = textBeside(element)
    if (text > 0) sizes[style.fontSize] = (sizes[style.fontSize] ?? 0) + text
  }
  return {
    window: `${width} x ${height}`,
    pageWidth: document.documentElement.scrollWidth,
    beyondTheEdge: wide,
    floating: covering,
    /** How many letters have which size. */
    letters: sizes,
    background: document.body && getComputedStyle(document.body).backgroundColor,
  }
}

function describe(element: Element): string {
  const { left, top, width, height } = element.getBoundingClientRect()
  const { position, display, zIndex } = getComputedStyle(element)
  const role = element.getAttribute('role')
  const text = ownText(element)
  return [
    pathOf(element),
    role && `role=${role}`,
    `${Math.round(width)}x${Math.round(height)} at ${Math.round(left)},${Math.round(top)}`,
    position !== 'static' && `${position} z=${zIndex}`,
    display === 'none' && 'hidden',
    text && JSON.stringify(text.length > longestText ? `${text.slice(0, longestText)}…` : text),
  ]
    .filter(Boolean)
    .join(' ')
}

function nameOf(element: Element): string {
  const written = (name: string) => name.replace(/[^\w-]/g, '\\$&').replace(/^\d/, '\\3$& ')
  const names = (element.getAttribute('class') ?? '').split(/\s+/).filter(Boolean).slice(0, 4)
  const classes = names.map((name) => `.${written(name)}`)
  return `${element.localName}${element.id && `#${written(element.id)}`}${classes.join('')}`
}

function pathOf(element: Element): string {
  const names = [nameOf(element)]
  for (let above = element.parentElement; above && names.length < 4; above = above.parentElement) {
    if (above === document.documentElement) break
    names.unshift(nameOf(above))
  }
  return names.join(' > ')
}

function ownText(element: Element): string {
  // What somebody types is none of it.
  return /^(textarea|script|style)$/.test(element.localName)
    ? ''
    : (element.textContent ?? '').replace(/\s+/g, ' ').trim()
}

/** Letters that stand in the element itself, in none below it. */
function textBeside(element: Element): number {
  let count = 0
  for (const node of element.childNodes)
    if (node.nodeType === 3) count += (node.nodeValue ?? '').trim().length
  return count
}

function rulesOf(sheet: CSSStyleSheet): CSSRuleList | undefined {
  try {
    return sheet.cssRules
  } catch {
    return undefined
  }
}

function collect(
  list: CSSRuleList,
  element: Element,
  properties: readonly string[],
  found: string[],
  around = '',
): void {
  for (const rule of list) {
    const { selectorText, style, cssRules } = rule as CSSStyleRule
    if (selectorText === undefined) {
      const condition = (rule as CSSConditionRule).conditionText
      if (cssRules && rule.constructor.name !== 'CSSKeyframesRule')
        collect(cssRules, element, properties, found, condition ? `${condition}: ` : around)
      continue
    }
    const set = declarationsOf(style).filter((text) => properties.some((name) => text.startsWith(`${name}:`)))
    if (set.length > 0 && isMet(element, selectorText))
      found.push(`${around}${selectorText} { ${set.join('; ')} }`)
  }
}

function declarationsOf({ cssText }: CSSStyleDeclaration): string[] {
  return cssText.split(';').map((text) => text.trim())
}

function valueIn(style: CSSStyleDeclaration, name: string): string {
  return (style as unknown as Record<string, string | undefined>)[name] ?? ''
}

function isMet(element: Element, selector: string): boolean {
  try {
    return [...document.querySelectorAll(selector)].includes(element)
  } catch {
    return false
  }
}
