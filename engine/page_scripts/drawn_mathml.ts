const mathMl = 'http://www.w3.org/1998/Math/MathML'

/** What a typesetter has drawn from its own elements or as a picture, for pages that keep nothing else of a formula. */
export function mathMlOfDrawing(drawing: Element): Element | undefined {
  const formula = drawing.querySelector('mjx-math, [data-mml-node="math"]')
  return formula ? rebuilt(formula) : undefined
}

function kindOf(drawn: Element): string | undefined {
  const name = drawn.getAttribute('data-mml-node') ?? /^mjx-(.+)/.exec(drawn.localName)?.[1] ?? ''
  return name.toLowerCase() === 'texatom' ? 'mrow' : /^m[a-z]+$/.exec(name)?.[0]
}

/** In what only places them they lie deeper. */
function partsOf(drawn: Element): Element[] {
  return [...drawn.children].flatMap((child) => {
    if (child.matches('mjx-surd, mjx-labels, [data-labels]')) return []
    return kindOf(child) ? [child] : partsOf(child)
  })
}

function rebuilt(drawn: Element): Element {
  const kind = kindOf(drawn) ?? 'mrow'
  const made = drawn.ownerDocument.createElementNS(mathMl, kind)
  if (/^(mi|mn|mo|mtext|ms)$/.test(kind)) {
    const letters = lettersOf(drawn)
    const [variant = kind === 'mi' && /^[a-z]$/i.test(letters) && 'normal', font = ''] = formOf(
      drawn,
      letters,
    )
    if (variant) made.setAttribute('mathvariant', variant)
    made.setAttribute('data-mjx-variant', font)
    made.textContent = variant ? letters.replace(/./gu, plainLetter) : letters
    return made
  }
  // Printed twice, to make it bold.
  const again = drawn.parentElement?.nextElementSibling?.nextElementSibling
  if (kind === 'mpadded' && again && lettersOf(again).startsWith(lettersOf(drawn)))
    made.setAttribute('width', '0')
  made.append(
    ...inOrder(drawn, kind).map((part) => (part instanceof Element ? rebuilt(part) : rowOf(made, part))),
  )
  const cells = kind === 'mtable' ? [...made.querySelectorAll(':scope > mtr > mtd:nth-child(2)')] : []
  if (cells.some(({ textContent }) => /^[=≠≈≡≤≥<>⇒→]/.test(textContent)))
    made.setAttribute('columnalign', 'right left')
  return made
}

function rowOf({ ownerDocument }: Element, parts: readonly Element[]): Element {
  const row = ownerDocument.createElementNS(mathMl, 'mrow')
  row.append(...parts.map(rebuilt))
  return row
}

/** Drawings begin with what stands highest, or with the base. */
function inOrder(drawn: Element, kind: string): (Element | readonly Element[])[] {
  const parts = partsOf(drawn)
  const isPicture = drawn.hasAttribute('data-mml-node')
  const [first, second, third] = parts
  if (kind === 'msqrt') return isPicture ? parts.slice(0, -1) : parts
  if (kind === 'mroot') {
    const [index, base] = isPicture ? [parts.at(-2), parts.slice(0, -2)] : [first, parts.slice(1)]
    return index ? [base, index] : [base]
  }
  if (isPicture) {
    const isTurned =
      first && second && third && /^(msubsup|munderover)$/.test(kind) && heightOf(second) > heightOf(third)
    return isTurned ? [first, third, second] : parts
  }
  if (drawn.querySelector(':scope > mjx-script'))
    return first && second && third ? [first, third, second] : parts
  if (kind === 'mover' && first && second) return [second, first]
  // The base and what is below it are one there.
  if (kind === 'munderover' && first && second) return [...partsOf(second), first]
  return parts
}

const heightOf = (part: Element) =>
  Number(/translate\([^,]*,\s*(-?[\d.]+)/.exec(part.getAttribute('transform') ?? '')?.[1] ?? 0)

function lettersOf(drawn: Element): string {
  const signs = drawn.querySelectorAll(
    'mjx-c, mjx-stretchy-v, mjx-stretchy-h, [data-c]:not([data-c] *), mjx-utext, text',
  )
  const letters = Array.from(signs, (sign) => {
    const code = /(?:^|\bmjx-c)([\dA-F]{2,5})\b/.exec(
      sign.getAttribute('data-c') ?? sign.getAttribute('class') ?? '',
    )
    return code?.[1] ? String.fromCodePoint(Number.parseInt(code[1], 16)) : sign.textContent
  }).join('')
  const whole = wholeSigns.find(
    ([, pieces]) => letters !== '' && [...letters].every((piece) => pieces.includes(piece)),
  )
  return whole?.[0] ?? letters.replace(/^([→←])[-−]+$/, '$1')
}

/** High and wide ones are put together. */
const wholeSigns: readonly (readonly [sign: string, pieces: string])[] = [
  ['(', '⎛⎝⎜'],
  [')', '⎞⎠⎟'],
  ['[', '⎡⎣⎢'],
  [']', '⎤⎦⎥'],
  ['{', '⎧⎩⎨⎪'],
  ['}', '⎫⎭⎬⎪'],
  ['|', '∣'],
  ['‖', '∥'],
  ['⏞', '\ue150\ue151\ue152\ue153\ue154\ue155'],
  ['⏟', '\ue150\ue151\ue152\ue153\ue154\ue156'],
]

const latin =
  `bold italic bold-italic script bold-script fraktur double-struck bold-fraktur sans-serif bold-sans-serif
  sans-serif-italic sans-serif-bold-italic monospace`.split(/\s+/)
const greek = 'bold italic bold-italic bold-sans-serif sans-serif-bold-italic'.split(' ')
const firstGreek = 0x1d6a8
const digits = 'bold double-struck sans-serif bold-sans-serif monospace'.split(' ')

/** There are letters of their own for each form, but for one. */
function formOf(drawn: Element, letters: string): readonly [variant?: string | undefined, font?: string] {
  const letter = drawn.querySelector('mjx-c, use')
  const font = /TEX-(CB?|BC)\b/.exec(`${letter?.className} ${letter?.getAttribute('xlink:href')}`)?.[1]
  if (font) return [font === 'C' ? 'script' : 'bold-script', 'calligraphic']
  const code = letters.codePointAt(0) ?? 0
  if (code === 0x210e) return ['italic']
  if (code < 0x1d400 || code > 0x1d7ff) return []
  if (code >= 0x1d7ce) return [digits[Math.floor((code - 0x1d7ce) / 10)]]
  return [
    code >= firstGreek
      ? greek[Math.floor((code - firstGreek) / 58)]
      : latin[Math.floor((code - 0x1d400) / 52)],
  ]
}

function plainLetter(letter: string): string {
  const place = (letter.codePointAt(0) ?? 0) - firstGreek
  // The engine takes them for forms of other letters.
  const sign = place >= 0 && place < 290 ? '∂ϵϑϰϕϱϖ'[(place % 58) - 51] : undefined
  return sign ?? letter.normalize('NFKC')
}
