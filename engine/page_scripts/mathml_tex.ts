/** A formula's elements written as TeX, for pages that keep no source: as mere text, ½mv² reads 12mv2. */
export function texOfMathMl(formula: Element): string {
  return rowOf(formula).replace(/\s+/g, ' ').replace(printedTwice, '\\pmb{$1}').trim()
}

/** So typesetters make bold what they have no bold letters for. */
const printedTwice = /\\mathrlap\{(.{1,200}?)\}(?:\\kern1px)? \1/g

type Writer = (element: Element, parts: readonly Element[]) => string

const writers: Readonly<Record<string, Writer>> = {
  mi: (element) => nameOf(element),
  mn: (element) => styled(element, escaped(textOf(element))),
  mo: (element) => styled(element, operatorOf(textOf(element))),
  mtext: (element) => wordsOf(element),
  ms: (element) => wordsOf(element),
  mspace: (element) => {
    const width = element.getAttribute('width') ?? ''
    if (width === '1px') return '\\kern1px '
    return Number.parseFloat(width) >= 0.9 ? '\\quad ' : ' '
  },
  mpadded: (element) =>
    element.getAttribute('width') === '0' && !element.hasAttribute('lspace')
      ? `\\mathrlap{${rowOf(element)}}`
      : rowOf(element),
  mfrac: (element, [above, below]) =>
    /^0\D*$/.test(element.getAttribute('linethickness') ?? '')
      ? `\\genfrac{}{}{0pt}{}${group(above)}${group(below)}`
      : `\\frac${group(above)}${group(below)}`,
  msqrt: (element) => `\\sqrt{${rowOf(element)}}`,
  mroot: (_, [base, index]) => `\\sqrt[${write(index)}]${group(base)}`,
  msub: (_, [base, sub]) => `${baseOf(base)}_${group(sub)}`,
  msup: (_, [base, sup]) => `${baseOf(base)}${raised(sup)}`,
  msubsup: (_, [base, sub, sup]) => `${baseOf(base)}_${group(sub)}${raised(sup)}`,
  munder: (_, [base, under]) => below(base, under),
  mover: (_, [base, over]) => above(base, over),
  munderover: (_, [base, under, over]) =>
    hasLimits(base)
      ? `${write(base)}_${group(under)}^${group(over)}`
      : `\\overset${group(over)}{${below(base, under)}}`,
  mmultiscripts: (_, parts) => scriptsOf(parts),
  mfenced: (element, parts) => {
    const open = element.getAttribute('open') ?? '('
    const close = element.getAttribute('close') ?? ')'
    const between = (element.getAttribute('separators') ?? ',').trim()[0] ?? ''
    return fenced(open, parts.map(write).join(between), close)
  },
  mtable: (element) => tableOf(element),
  mphantom: (element) => `\\phantom{${rowOf(element)}}`,
  menclose: (element) =>
    /box/.test(element.getAttribute('notation') ?? '') ? `\\boxed{${rowOf(element)}}` : rowOf(element),
  semantics: (_, [first]) => write(first),
  maction: (_, [first]) => write(first),
  annotation: () => '',
  'annotation-xml': () => '',
  none: () => '',
}

function write(element: Element | undefined): string {
  if (!element) return ''
  const writer = writers[element.localName]
  return writer ? writer(element, [...element.children]) : rowOf(element)
}

function wordsOf(element: Element): string {
  const words = (element.textContent ?? '').replace(/[\\{}$&#%_^~\s]+/g, ' ')
  const styles = variantOf(element).match(/bold|italic|sans-serif|monospace/g) ?? ['normal']
  return styles.reduceRight((inside, style) => `\\${wordStyles[style]}{${inside}}`, words)
}

const wordStyles: Readonly<Record<string, string>> = {
  normal: 'text',
  bold: 'textbf',
  italic: 'textit',
  'sans-serif': 'textsf',
  monospace: 'texttt',
}

const group = (element: Element | undefined) => `{${write(element)}}`

const opening = /^[([{|‖⟨⌈⌊]$/
const closing = /^[)\]}|‖⟩⌉⌋]?$/

function rowOf(element: Element): string {
  const parts = [...element.children].map(withoutRow)
  const [first, last] = [parts[0], parts.at(-1)]
  const isFenced =
    parts.length > 2 &&
    first?.localName === 'mo' &&
    last?.localName === 'mo' &&
    opening.test(textOf(first)) &&
    closing.test(textOf(last))
  if (isFenced) return fenced(textOf(first), parts.slice(1, -1).map(write).join(''), textOf(last))
  return parts.map(write).join('')
}

/** Typesetters put rows around single signs. */
function withoutRow(element: Element): Element {
  const [only, ...others] = element.children
  return element.localName === 'mrow' && only && others.length === 0 ? withoutRow(only) : element
}

function fenced(open: string, inside: string, close: string): string {
  const sign = (text: string) => (text.trim() ? operatorOf(text.trim()).trim() : '.')
  return `\\left${sign(open)} ${inside} \\right${sign(close)} `
}

/** Without it, everything before would be the base. */
function baseOf(base: Element | undefined): string {
  const text = write(base)
  return /^(.|\\[a-z]+ ?)$/su.test(text) ? text.trim() || '{}' : `{${text}}`
}

function raised(sup: Element | undefined): string {
  const text = write(sup)
  return /^[′'″‴]+$/.test(text)
    ? text.replace(/″/g, "''").replace(/‴/g, "'''").replace(/′/g, "'")
    : `^{${text}}`
}

const namedFunctions = new Set(
  `arccos arcsin arctan arg cos cosh cot coth csc deg det dim exp gcd hom inf ker lg lim liminf limsup ln log max min Pr
  sec sin sinh sup tan tanh`.split(/\s+/),
)

/** A vector and its length, a set and a number are told apart by these alone. */
const letterStyles: Readonly<Record<string, readonly string[]>> = {
  normal: ['mathrm'],
  italic: ['mathit'],
  bold: ['mathbf'],
  'bold-italic': ['boldsymbol'],
  'double-struck': ['mathbb'],
  script: ['mathscr'],
  'bold-script': ['boldsymbol', 'mathscr'],
  fraktur: ['mathfrak'],
  'bold-fraktur': ['boldsymbol', 'mathfrak'],
  'sans-serif': ['mathsf'],
  'bold-sans-serif': ['boldsymbol', 'mathsf'],
  'sans-serif-italic': ['mathsfit'],
  'sans-serif-bold-italic': ['boldsymbol', 'mathsfit'],
  monospace: ['mathtt'],
}

const variantOf = (element: Element) => element.closest('[mathvariant]')?.getAttribute('mathvariant') ?? ''

function styled(element: Element, tex: string): string {
  const variant = variantOf(element)
  // As they are without it.
  const isPlain =
    variant === 'normal' ? !/\w/.test(tex) : variant === 'italic' && /^[a-zA-Zα-ωϵϑϰϕϱϖ∂]$/.test(tex)
  if (isPlain || !/^[\p{L}\p{N}∇∂]/u.test(tex)) return tex
  const styles = letterStyles[variant] ?? []
  return styles.reduceRight((inside, style) => `\\${commandOf(style, element, tex)}{${inside}}`, tex)
}

function commandOf(style: string, element: Element, tex: string): string {
  const isCalligraphic = /cal+igraphic/.test(
    `${element.getAttribute('data-mjx-variant')} ${element.className}`,
  )
  if (style === 'mathscr' && isCalligraphic) return 'mathcal'
  // There are no small Greek letters that are bold and upright.
  return style === 'mathbf' && !/^\w/.test(tex) ? 'boldsymbol' : style
}

function nameOf(element: Element): string {
  const name = textOf(element)
  if (namedFunctions.has(name)) return `\\${name} `
  const isLong = [...name].length > 1 && !variantOf(element)
  return isLong ? `\\operatorname{${escaped(name)}}` : styled(element, escaped(name))
}

function escaped(text: string): string {
  return text.replace(/[{}$&#%_]/g, '\\$&').replace(/\\(?![{}$&#%_])/g, '\\backslash ')
}

/** Of these, only machines know: multiplied by, applied to. */
const unseen = /[\u2061-\u2064]/g

function operatorOf(text: string): string {
  const sign = text.replace(unseen, '')
  if (namedFunctions.has(sign)) return `\\${sign} `
  if (sign === '‖') return '\\|'
  if (/^\p{L}{2,}$/u.test(sign)) return `\\operatorname{${sign}} `
  return escaped(sign.replace(/−/g, '-').replace(/[~^]/g, ''))
}

function hasLimits(base: Element | undefined): boolean {
  const text = base ? textOf(base) : ''
  return /^[∑∏∐∫∬∭∮⋂⋃⋁⋀⨁⨂⨀⨄]$/.test(text) || /^(lim|max|min|sup|inf|det|gcd|Pr)/.test(text)
}

function below(base: Element | undefined, under: Element | undefined): string {
  if (hasLimits(base)) return `${write(base)}_${group(under)}`
  const sign = under ? textOf(under) : ''
  if (['_', '‾', '¯', '―', '─', '–', '\u0332'].includes(sign)) return `\\underline${group(base)}`
  return sign === '⏟' ? `\\underbrace${group(base)}` : `\\underset${group(under)}${group(base)}`
}

const accents: Readonly<Record<string, readonly string[]>> = {
  overline: ['_', '‾', '¯', '―', '─', '–', '\u0305'],
  hat: ['^', 'ˆ', '\u0302'],
  tilde: ['~', '˜', '\u0303'],
  vec: ['→', '\u20d7'],
  dot: ['.', '˙', '\u0307'],
  ddot: ['¨', '\u0308'],
  overbrace: ['⏞'],
}

function above(base: Element | undefined, over: Element | undefined): string {
  if (hasLimits(base)) return `${write(base)}^${group(over)}`
  const sign = over ? textOf(over) : ''
  const accent = Object.entries(accents).find(([, signs]) => signs.includes(sign))?.[0]
  return accent ? `\\${accent}${group(base)}` : `\\overset${group(over)}${group(base)}`
}

/** After the base in pairs, and before it those that follow `mprescripts`. */
function scriptsOf([base, ...scripts]: readonly Element[]): string {
  const at = scripts.findIndex(({ localName }) => localName === 'mprescripts')
  const pairs = (parts: readonly Element[]) => {
    const [subs, sups] = [0, 1].map((rest) =>
      parts
        .filter((_, index) => index % 2 === rest)
        .map(write)
        .join(''),
    )
    return `${subs ? `_{${subs}}` : ''}${sups ? `^{${sups}}` : ''}`
  }
  const after = pairs(at < 0 ? scripts : scripts.slice(0, at))
  return `${at < 0 ? '' : `{}${pairs(scripts.slice(at + 1))}`}${baseOf(base)}${after}`
}

function tableOf(table: Element): string {
  const rows = [...table.children].map((row) => {
    const cells = [...row.children].map((cell) => rowOf(cell))
    // Its number comes first there.
    if (row.localName !== 'mlabeledtr') return cells.join(' & ')
    return `${cells.slice(1).join(' & ')} \\qquad ${cells[0] ?? ''}`
  })
  const columns = (table.getAttribute('columnalign') ?? '').match(/\b[lcr]/g)?.join('') ?? ''
  const isAligned = columns.startsWith('rl')
  // Fractions would stand in those of the next row.
  const isHigh = !isAligned && rows.some((row) => row.includes('\\frac'))
  const inside = ` ${rows.join(isHigh ? ' \\\\[0.4em] ' : ' \\\\ ')} `
  if (isAligned) return `\\begin{aligned}${inside}\\end{aligned}`
  return columns ? `\\begin{array}{${columns}}${inside}\\end{array}` : `\\begin{matrix}${inside}\\end{matrix}`
}

function textOf(element: Element): string {
  return (element.textContent ?? '').trim()
}
