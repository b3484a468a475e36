import { OPS, type PDFDocumentProxy, type PDFPageProxy, Util } from 'pdfjs-dist/legacy/build/pdf.mjs'
import type { PdfText } from './pdf_lines.ts'

/** Measured from the bottom, as the letters are. */
interface Shape {
  readonly left: number
  readonly right: number
  readonly middle: number
}

interface Info {
  readonly Producer?: string
  readonly Creator?: string
}

/** Browsers, and whatever is made of one, draw the bullets of a page that they print. No sign of them is in the text. */
export async function mayDrawBullets(document: PDFDocumentProxy): Promise<boolean> {
  const { Producer: maker = '', Creator: program = '' } = (await document.getMetadata()).info as Info
  return /Skia|Electron|Typora|Chrome|Safari/.test(`${maker} ${program}`)
}

export async function withDrawnBullets(
  texts: readonly PdfText[],
  page: PDFPageProxy,
): Promise<readonly PdfText[]> {
  const bullets = new Map<PdfText, Shape>()
  const written = texts.filter(({ str }) => str.trim() !== '')
  for (const shape of await smallShapesOn(page)) {
    const [first] = written
      .filter((text) => standsBeside(shape, text))
      .toSorted((one, other) => leftOf(one) - leftOf(other))
    if (first && isBulletOf(shape, first)) bullets.set(first, shape)
  }
  return texts.flatMap((text) => {
    const shape = bullets.get(text)
    if (!shape) return [text]
    const width = shape.right - shape.left
    return [{ ...text, str: '•', width, transform: text.transform.with(4, shape.left) }, text]
  })
}

/** All in letters. */
const smallest = 0.15
const largest = 0.55
const narrowestGap = 0.2
const widestGap = 1.6

const leftOf = ({ transform }: PdfText) => transform[4] ?? 0
const sizeOf = ({ transform: [, , c = 0, d = 1] }: PdfText) => Math.hypot(c, d)

function standsBeside({ left, right, middle }: Shape, text: PdfText): boolean {
  const size = sizeOf(text)
  const height = middle - (text.transform[5] ?? 0)
  const isLevel = height > size * 0.1 && height < size * 0.6
  return (
    isLevel && leftOf(text) < right + size * widestGap && leftOf(text) + text.width > left - size * widestGap
  )
}

function isBulletOf({ left, right }: Shape, text: PdfText): boolean {
  const size = sizeOf(text)
  const width = right - left
  return width > size * smallest && width < size * largest && leftOf(text) - right > size * narrowestGap
}

const begins = [OPS.save, OPS.paintFormXObjectBegin]
const ends = [OPS.restore, OPS.paintFormXObjectEnd]
const largestShape = 20

/** Those that are as wide as high. */
async function smallShapesOn(page: PDFPageProxy): Promise<readonly Shape[]> {
  const { fnArray, argsArray } = await page.getOperatorList()
  const shapes: Shape[] = []
  const outer: number[][] = []
  let matrix = [1, 0, 0, 1, 0, 0]
  for (const [at, operation] of fnArray.entries()) {
    const values = argsArray[at]
    if (begins.includes(operation)) outer.push(matrix)
    if (ends.includes(operation)) matrix = outer.pop() ?? matrix
    const change = operation === OPS.transform ? values : operation === OPS.paintFormXObjectBegin && values[0]
    if (change) matrix = Util.transform(matrix, change)
    if (operation !== OPS.constructPath || values[0] === OPS.endPath || !values[2]) continue
    const box = [Infinity, Infinity, -Infinity, -Infinity]
    Util.axialAlignedBoundingBox(values[2], matrix, box)
    const [left = 0, bottom = 0, right = 0, top = 0] = box
    const width = right - left
    if (width > 0 && width < largestShape && Math.abs(top - bottom - width) < width * 0.15)
      shapes.push({ left, right, middle: (bottom + top) / 2 })
  }
  return shapes
}
