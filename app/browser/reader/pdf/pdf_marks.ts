import type { PDFPageView, PDFViewer } from 'pdfjs-dist/web/pdf_viewer.mjs'
import type { PdfEntries } from './pdf_entries.ts'
import type { PdfLibrary } from './pdf_library.ts'
import type { PdfSelection } from './pdf_selection.ts'
import type { TextLayers } from './text_layers.ts'
import type { TextSpan } from './text_span.ts'

/** What a person has highlighted on one page, as the library writes it into the file: in the page's own points. */
interface PdfMark {
  readonly annotationType: number
  /** From zero. */
  readonly pageIndex: number
  readonly color: readonly number[]
  readonly opacity: number
  readonly rotation: number
  /** Around all of it: left, bottom, right, top. */
  readonly rect: readonly number[]
  /** Of each line, the corners from the upper left to the lower right. */
  readonly quadPoints: readonly number[]
  /** The same, in the order in which a pen goes around them. */
  readonly outlines: readonly (readonly number[])[]
}

interface PdfMarksOptions {
  readonly container: HTMLElement
  readonly viewer: PDFViewer
  readonly library: PdfLibrary
  readonly entries: PdfEntries
  readonly layers: TextLayers
  readonly selection: PdfSelection
}

const yellow = [255, 230, 102]

/** Highlights in a document. They are entered in it as the values of its fields are. */
export class PdfMarks {
  readonly #options: PdfMarksOptions

  constructor(options: PdfMarksOptions) {
    this.#options = options
  }

  holds(place: EventTarget | null): boolean {
    return this.#options.container.contains(place as Node)
  }

  /** Why nothing can be highlighted now. Where lines lie is known only of the pages around the place in sight. */
  get obstacle(): 'nothingSelected' | 'tooLong' | undefined {
    const { selection, layers } = this.#options
    const pages = pagesOf(selection.current)
    if (pages.length === 0) return 'nothingSelected'
    return pages.every((page) => layers.piecesOf(page)) ? undefined : 'tooLong'
  }

  async add(): Promise<void> {
    const { selection, library, entries } = this.#options
    const span = selection.current
    const marks = pagesOf(span).flatMap((page) => {
      const view = this.#viewOf(page)
      const lines = span && view ? this.#linesOn(page, span).map((line) => inPoints(line, view)) : []
      return lines.length > 0 ? markOf(page, lines, library.AnnotationEditorType.HIGHLIGHT) : []
    })
    getSelection()?.empty()
    await entries.addMarks(marks)
    for (const { pageIndex } of marks) this.#changed(pageIndex)
  }

  /** Those that lie there, or below what is selected. */
  at({ clientX: x, clientY: y }: MouseEvent): readonly string[] {
    const { selection } = this.#options
    const span = selection.current
    const lines = pagesOf(span).flatMap((page) => (span ? this.#linesOn(page, span) : []))
    const wanted = [new DOMRect(x, y), ...lines]
    const found = [...this.#drawn()].filter((mark) => {
      const box = mark.getBoundingClientRect()
      return wanted.some((each) => meets(each, box))
    })
    return [...new Set(found.map((mark) => mark.dataset.mark ?? ''))]
  }

  async remove(ids: readonly string[]): Promise<void> {
    const { entries, viewer } = this.#options
    const saved = entries.savedMarks.all.filter(({ id }) => ids.includes(id))
    const marks = [...ids.flatMap((id) => this.#marks.get(id) ?? []), ...saved]
    await entries.removeMarks(ids)
    // They are a part of what was drawn, which stays to be seen until the page is drawn without them.
    for (const { pageIndex } of saved) this.#viewOf(pageIndex)?.reset({ keepCanvasWrapper: true })
    if (saved.length > 0) viewer.update()
    for (const page of new Set(marks.map(({ pageIndex }) => pageIndex))) this.#changed(page)
  }

  /** To be called when the page has been drawn anew, and when its notes are known. */
  show({ div, viewport, id }: PDFPageView): void {
    const picture = div.querySelector('.canvasWrapper')
    picture?.querySelector('.marks')?.remove()
    const own = this.#marks
    const saved = this.#options.entries.savedMarks.all.map((mark) => [mark.id, mark] as const)
    const marks = [...own, ...saved].filter(([, { pageIndex }]) => pageIndex + 1 === id)
    if (!picture || marks.length === 0) return
    const layer = Object.assign(document.createElement('div'), { className: 'marks' })
    for (const [name, { quadPoints }] of marks)
      for (let corner = 0; corner < quadPoints.length; corner += 8) {
        const [left = 0, top = 0] = quadPoints.slice(corner)
        const [right = 0, bottom = 0] = quadPoints.slice(corner + 6)
        const [x1 = 0, y1 = 0] = viewport.convertToViewportPoint(left, top)
        const [x2 = 0, y2 = 0] = viewport.convertToViewportPoint(right, bottom)
        const line = document.createElement('div')
        line.dataset.mark = name
        line.classList.toggle('saved', !own.has(name))
        const share = (length: number, whole: number) => `${(100 * length) / whole}%`
        line.style.left = share(Math.min(x1, x2), viewport.width)
        line.style.top = share(Math.min(y1, y2), viewport.height)
        line.style.width = share(Math.abs(x2 - x1), viewport.width)
        line.style.height = share(Math.abs(y2 - y1), viewport.height)
        layer.append(line)
      }
    picture.append(layer)
  }

  /** On the picture of the pages. */
  takePicture(context: CanvasRenderingContext2D): void {
    const { left, top } = this.#options.container.getBoundingClientRect()
    context.save()
    context.globalCompositeOperation = 'multiply'
    context.fillStyle = `rgb(${yellow})`
    for (const mark of this.#drawn(':not(.saved)')) {
      const { x, y, width, height } = mark.getBoundingClientRect()
      context.fillRect(x - left, y - top, width, height)
    }
    context.restore()
  }

  get #marks(): ReadonlyMap<string, PdfMark> {
    return this.#options.entries.marks as ReadonlyMap<string, PdfMark>
  }

  #drawn(which = ''): NodeListOf<HTMLElement> {
    return this.#options.container.querySelectorAll<HTMLElement>(`.marks > div${which}`)
  }

  #viewOf(page: number): PDFPageView | undefined {
    return this.#options.viewer.getPageView(page)
  }

  #changed(page: number): void {
    const view = this.#viewOf(page)
    if (view) this.show(view)
    this.#options.container.dispatchEvent(new Event('mark'))
  }

  /** As they are seen now, without what lies between their words. */
  #linesOn(page: number, { start, end }: TextSpan): readonly DOMRect[] {
    const lines: DOMRect[] = []
    const range = new Range()
    for (const [index, { firstChild: text }] of (this.#options.layers.piecesOf(page) ?? []).entries()) {
      const isBefore = page === start.page && index < start.piece
      const isBehind = page === end.page && index > end.piece
      if (!(text instanceof Text) || isBefore || isBehind) continue
      const isFirst = page === start.page && index === start.piece
      const isLast = page === end.page && index === end.piece
      range.setStart(text, isFirst ? Math.min(start.offset, text.length) : 0)
      range.setEnd(text, isLast ? Math.min(end.offset, text.length) : text.length)
      if (`${range}`.trim() === '') continue
      const box = range.getBoundingClientRect()
      const last = lines.at(-1)
      if (last && goesOn(last, box)) lines[lines.length - 1] = around([last, box])
      // Twice the colour would be another one.
      else lines.push(last && meets(last, box) && last.top < box.top ? below(last, box) : box)
    }
    return lines
  }
}

type Corners = [number, number, number, number]

/** From zero, those that have something of it. */
function pagesOf(span: TextSpan | undefined): readonly number[] {
  if (!span) return []
  const { start, end } = span
  const last = end.piece === 0 && end.offset === 0 ? end.page - 1 : end.page
  return Array.from({ length: last - start.page + 1 }, (_, page) => start.page + page)
}

function goesOn(line: DOMRect, box: DOMRect): boolean {
  const height = Math.min(line.height, box.height)
  const isBeside = Math.abs(line.top + line.bottom - box.top - box.bottom) < height
  const gap = box.left >= line.left ? box.left - line.right : line.left - box.right
  return isBeside && gap < height
}

function meets(one: DOMRect, other: DOMRect): boolean {
  const isBeside = one.left < other.right && other.left < one.right
  return isBeside && one.top < other.bottom && other.top < one.bottom
}

function around(boxes: readonly DOMRect[]): DOMRect {
  const [left, top] = [Math.min(...boxes.map((box) => box.left)), Math.min(...boxes.map((box) => box.top))]
  const right = Math.max(...boxes.map((box) => box.right))
  return new DOMRect(left, top, right - left, Math.max(...boxes.map((box) => box.bottom)) - top)
}

function below({ bottom }: DOMRect, box: DOMRect): DOMRect {
  return new DOMRect(box.left, bottom, box.width, Math.max(box.bottom - bottom, 0))
}

/** Of the page: left, bottom, right, top. */
function inPoints({ left, top, right, bottom }: DOMRect, { div, viewport }: PDFPageView): Corners {
  const page = div.getBoundingClientRect()
  const pointAt = (x: number, y: number) =>
    viewport.convertToPdfPoint(
      ((x - page.left) * viewport.width) / page.width,
      ((y - page.top) * viewport.height) / page.height,
    ) as [number, number]
  const [[x1, y1], [x2, y2]] = [pointAt(left, top), pointAt(right, bottom)]
  return [Math.min(x1, x2), Math.min(y1, y2), Math.max(x1, x2), Math.max(y1, y2)]
}

function markOf(pageIndex: number, lines: readonly Corners[], annotationType: number): PdfMark {
  const side = (index: 0 | 1 | 2 | 3) => lines.map((line) => line[index])
  return {
    annotationType,
    pageIndex,
    color: yellow,
    opacity: 1,
    rotation: 0,
    rect: [Math.min(...side(0)), Math.min(...side(1)), Math.max(...side(2)), Math.max(...side(3))],
    quadPoints: lines.flatMap(([left, bottom, right, top]) => [
      left,
      top,
      right,
      top,
      left,
      bottom,
      right,
      bottom,
    ]),
    outlines: lines.map(([left, bottom, right, top]) => [left, top, right, top, right, bottom, left, bottom]),
  }
}
