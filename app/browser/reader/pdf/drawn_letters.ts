import type { PdfAddition } from './pdf_addition.ts'

/** Pixels for the size of the letters: fine enough for paper. */
const em = 96
const [above, below, beside] = [1.1 * em, 0.4 * em, 0.25 * em]
const font = `${em}px sans-serif`
const lettersInFont = 255
const widestPixels = 16_000

interface Letter {
  readonly pixels: number
  /** What draws it, as fonts of the format have it. */
  readonly drawing: string
}

/**
 * Fonts for what a document has no letters for. They are drawn with those of this computer, each once: whoever opens the
 * document needs none, and can still search and copy the text.
 */
export class DrawnLetters {
  readonly #letters = new Map<string, Letter & { readonly number: number }>()
  readonly #pixels = new Map<string, number>()
  readonly #ruler = new OffscreenCanvas(1, 1).getContext('2d') as OffscreenCanvasRenderingContext2D

  constructor() {
    this.#ruler.font = font
  }

  /** In parts of the size of the letters. */
  widthOf(text: string): number {
    return piecesOf(text).reduce((width, piece) => width + this.#pixelsOf(piece) / em, 0)
  }

  /** Draws a line from the point on. */
  write(
    text: string,
    { x, y, size }: { readonly x: number; readonly y: number; readonly size: number },
  ): string {
    let at = x
    const drawn = piecesOf(text).map((piece) => {
      const { number, pixels } = this.#letter(piece)
      const place = `1 0 0 1 ${at.toFixed(2)} ${y.toFixed(2)} Tm`
      at += (pixels / em) * size
      const code = hex((number % lettersInFont) + 1, 2)
      return `/Drawn${Math.floor(number / lettersInFont)} ${size} Tf ${place} <${code}> Tj`
    })
    return drawn.join('\n')
  }

  /** The fonts, once everything is written: as resources name them. */
  async addTo(addition: PdfAddition): Promise<string> {
    const fonts: string[] = []
    for (const letters of batches([...this.#letters], lettersInFont))
      fonts.push(`/Drawn${fonts.length} ${await addFont(addition, letters)}`)
    return `/Font << ${fonts.join(' ')} >>`
  }

  #pixelsOf(piece: string): number {
    const known = this.#pixels.get(piece)
    if (known !== undefined) return known
    const pixels = Math.min(this.#ruler.measureText(piece).width, widestPixels)
    this.#pixels.set(piece, pixels)
    return pixels
  }

  #letter(piece: string) {
    const known = this.#letters.get(piece)
    if (known) return known
    const letter = { number: this.#letters.size, ...draw(piece, this.#pixelsOf(piece)) }
    this.#letters.set(piece, letter)
    return letter
  }
}

function draw(text: string, pixels: number): Letter {
  const [width, height] = [Math.ceil(pixels + 2 * beside), Math.ceil(above + below)]
  const context = new OffscreenCanvas(width, height).getContext('2d') as OffscreenCanvasRenderingContext2D
  context.font = font
  context.fillText(text, beside, above)
  const { data } = context.getImageData(0, 0, width, height)
  const rows = Array.from({ length: height }, (_, row) => {
    const bytes = Array.from({ length: Math.ceil(width / 8) }, (_, byte) => {
      const isInk = (bit: number) =>
        8 * byte + bit < width && (data[4 * (row * width + 8 * byte + bit) + 3] ?? 0) > 127
      return [0, 1, 2, 3, 4, 5, 6, 7].reduce((bits, bit) => bits | (isInk(bit) ? 0x80 >> bit : 0), 0)
    })
    return String.fromCharCode(...bytes)
  })
  const picture = `BI /W ${width} /H ${height} /IM true /D [1 0] ID ${rows.join('')}\nEI`
  const box = `${-beside} ${-below} ${width - beside} ${height - below}`
  const drawing = `${pixels} 0 ${box} d1\nq ${width} 0 0 ${height} ${-beside} ${-below} cm\n${picture} Q`
  return { pixels, drawing }
}

const standsAlone =
  /^[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}\p{sc=Bopo}\p{sc=Latn}\p{sc=Cyrl}\p{sc=Grek}\p{sc=Zyyy}\p{sc=Zinh}]*$/u

/** Letters, or a whole line where the engine joins them or turns their order. */
function piecesOf(text: string): readonly string[] {
  return standsAlone.test(text) ? (text.match(/\P{M}\p{M}*/gu) ?? []) : [text]
}

async function addFont(addition: PdfAddition, letters: readonly [string, Letter][]): Promise<string> {
  const names: string[] = []
  for (const [index, [, { drawing }]] of letters.entries())
    names.push(`/l${index + 1} ${await addition.addStream('', drawing)}`)
  const codes = letters.map(([text], index) => {
    const units = Array.from({ length: text.length }, (_, at) => hex(text.charCodeAt(at), 4))
    return `<${hex(index + 1, 2)}> <${units.join('')}>`
  })
  const meaning = await addition.addStream(
    '',
    `/CIDInit /ProcSet findresource begin 12 dict begin begincmap /CMapName /Drawn def /CMapType 2 def
1 begincodespacerange <00> <ff> endcodespacerange
${batches(codes, 100)
  .map((batch) => `${batch.length} beginbfchar\n${batch.join('\n')}\nendbfchar`)
  .join('\n')}
endcmap CMapName currentdict /CMap defineresource pop end end`,
  )
  const order = letters.map((_, index) => `/l${index + 1}`).join(' ')
  const widths = letters.map(([, { pixels }]) => pixels.toFixed(2)).join(' ')
  return addition.add(`<< /Type /Font /Subtype /Type3 /FontBBox [0 0 0 0] /FontMatrix [${1 / em} 0 0 ${1 / em} 0 0]
/CharProcs << ${names.join(' ')} >> /Encoding << /Type /Encoding /Differences [1 ${order}] >>
/FirstChar 1 /LastChar ${letters.length} /Widths [${widths}] /Resources << >> /ToUnicode ${meaning} >>`)
}

function batches<T>(all: readonly T[], size: number): readonly (readonly T[])[] {
  return Array.from({ length: Math.ceil(all.length / size) }, (_, at) =>
    all.slice(size * at, size * (at + 1)),
  )
}

function hex(value: number, digits: number): string {
  return value.toString(16).padStart(digits, '0')
}
