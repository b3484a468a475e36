import { showFailureToast } from '../../../design/overlays/toasts.ts'
import { isTextEditedIn } from '../../../design/press/pointer_target.ts'
import { pair } from '../../../l10n/l10n.ts'
import { copyWhenRead } from './copy_when_read.ts'
import type { PageTexts } from './page_texts.ts'
import type { TextLayers } from './text_layers.ts'
import { spanBetween, type TextPlace, type TextSpan, textOf } from './text_span.ts'

interface PdfSelectionOptions {
  /** Scrolls the pages, which lie in its only child. */
  readonly container: HTMLElement
  readonly texts: PageTexts
  readonly layers: TextLayers
  readonly signal: AbortSignal
}

/** One end of the selection. */
interface SelectionEnd {
  readonly place: TextPlace
  /** Where the engine has it. It goes with its page's text, which comes back as another one. */
  readonly node: Node
}

/**
 * What is selected of a document. The engine knows only the few pages that have their text on the screen, and forgets
 * where in a page the selection ends when that goes out of sight.
 */
export class PdfSelection {
  readonly #options: PdfSelectionOptions
  #anchor: SelectionEnd | undefined
  #focus: SelectionEnd | undefined
  #isPreparing = false
  #lastCopy = new AbortController()

  constructor(options: PdfSelectionOptions) {
    const { container, signal } = options
    this.#options = options
    document.addEventListener('selectionchange', () => this.#follow(), { signal })
    document.addEventListener('copy', (event) => this.#copy(event), { capture: true, signal })
    container.addEventListener('dragstart', (event) => this.#drag(event), { signal })
    document.addEventListener('selectstart', (event) => this.#selectAll(event), { signal })
  }

  /** None where nothing of the document is selected. */
  get current(): TextSpan | undefined {
    // The news of the last change comes late.
    this.#follow()
    return this.#span
  }

  /** To be called when pages have got their text. */
  restore(): void {
    const selection = getSelection()
    if (!selection || !this.#anchor || !this.#focus) return
    const [anchor, focus] = [this.#drawnAnew(this.#anchor), this.#drawnAnew(this.#focus)]
    if (!anchor && !focus) return
    const { anchorNode, anchorOffset, focusNode, focusOffset } = selection
    if (!anchorNode || !focusNode) return
    selection.setBaseAndExtent(
      anchor ?? anchorNode,
      anchor ? this.#anchor.place.offset : anchorOffset,
      focus ?? focusNode,
      focus ? this.#focus.place.offset : focusOffset,
    )
  }

  get #pages(): Element {
    return this.#options.container.firstElementChild as Element
  }

  get #span(): TextSpan | undefined {
    if (!this.#anchor || !this.#focus) return undefined
    const span = spanBetween(this.#anchor.place, this.#focus.place)
    const { start, end } = span
    const isEmpty = start.page === end.page && start.piece === end.piece && start.offset === end.offset
    return isEmpty ? undefined : span
  }

  #follow(): void {
    const { anchorNode, anchorOffset = 0, focusNode, focusOffset = 0 } = getSelection() ?? {}
    const isHere = anchorNode && focusNode && this.#has(anchorNode)
    this.#anchor = isHere ? this.#endAt(anchorNode, anchorOffset, this.#anchor) : undefined
    this.#focus = isHere ? this.#endAt(focusNode, focusOffset, this.#focus) : undefined
    void this.#prepare()
  }

  #has(node: Node | null): boolean {
    return this.#options.container.contains(node)
  }

  #endAt(node: Node, offset: number, known: SelectionEnd | undefined): SelectionEnd {
    const page = (node instanceof Element ? node : node.parentElement)?.closest<HTMLElement>('.page')
    const index = Number(page?.dataset.pageNumber) - 1
    // Its text has gone, and it has stayed.
    if (known && !known.node.isConnected && node === page && index === known.place.page) return known
    return { node, place: page ? this.#placeIn(index, node, offset) : this.#placeAround(node, offset) }
  }

  #placeIn(page: number, node: Node, offset: number): TextPlace {
    const pieces = this.#options.layers.piecesOf(page) ?? []
    const piece = node instanceof Text ? pieces.indexOf(node.parentElement as HTMLElement) : -1
    if (piece >= 0) return { page, piece, offset }
    const point = new Range()
    point.setStart(node, offset)
    const next = pieces.findIndex((each) => each.isConnected && point.comparePoint(each, 0) >= 0)
    if (next >= 0 || pieces.length === 0) return { page, piece: Math.max(next, 0), offset: 0 }
    return { page, piece: pieces.length, offset: 0 }
  }

  #placeAround(node: Node, offset: number): TextPlace {
    const pages = this.#pages
    if (node === pages) return { page: offset, piece: 0, offset: 0 }
    const all = new Range()
    all.selectNodeContents(pages)
    const page = all.comparePoint(node, offset) < 0 ? 0 : pages.childElementCount
    return { page, piece: 0, offset: 0 }
  }

  #drawnAnew({ node, place }: SelectionEnd): Node | null | undefined {
    return node.isConnected ? undefined : this.#options.layers.piecesOf(place.page)?.[place.piece]?.firstChild
  }

  /** A long text would come too late for whoever copies it. */
  async #prepare(): Promise<void> {
    if (this.#isPreparing) return
    this.#isPreparing = true
    const { texts, signal } = this.#options
    for (let page = this.#nextUnread(); page !== undefined && !signal.aborted; page = this.#nextUnread())
      await texts.read(page)
    this.#isPreparing = false
  }

  #nextUnread(): number | undefined {
    const { texts } = this.#options
    const { start, end } = this.#span ?? {}
    if (!start || !end) return undefined
    for (let page = start.page; page <= end.page && page < texts.count; page++)
      if (!texts.alreadyRead(page)) return page
    return undefined
  }

  /** Told to select all, the engine begins at the body, and would end with what is drawn. */
  #selectAll(event: Event): void {
    if (event.target !== document.body || !this.#isInFront()) return
    event.preventDefault()
    getSelection()?.selectAllChildren(this.#pages)
  }

  #isInFront(): boolean {
    const { activeElement, body } = document
    const { left, top, width, height } = this.#options.container.getBoundingClientRect()
    return this.#has(
      activeElement === body ? document.elementFromPoint(left + width / 2, top + height / 2) : activeElement,
    )
  }

  #copy(event: ClipboardEvent): void {
    if (event.isTrusted) this.#lastCopy.abort()
    const span = this.current
    if (isTextEditedIn(event.target) || !(span || this.#has(event.target as Node))) return
    // The library would copy what is drawn, and empty the clipboard where nothing is selected.
    event.stopImmediatePropagation()
    if (!span) return
    event.preventDefault()
    const text = textOf(span, this.#options.texts)
    if (text !== undefined) {
      event.clipboardData?.setData('text/plain', text)
      if (event.isTrusted) this.#tellOfGaps(span)
    } else if (event.isTrusted) {
      this.#lastCopy = new AbortController()
      const { signal } = this.#lastCopy
      void copyWhenRead(this.#read(span, signal), signal).then(() => this.#tellOfGaps(span))
    }
  }

  async #read(span: TextSpan, isReplaced: AbortSignal): Promise<string> {
    const { texts, signal } = this.#options
    for (let page = span.start.page; page <= span.end.page && page < texts.count; page++) {
      await texts.read(page)
      // What is read of a closed document is empty.
      signal.throwIfAborted()
      isReplaced.throwIfAborted()
    }
    return textOf(span, texts) ?? ''
  }

  #tellOfGaps({ start, end }: TextSpan): void {
    const { texts, signal } = this.#options
    for (let page = start.page; page <= end.page && !signal.aborted; page++)
      if (texts.isUnreadable(page))
        return void showFailureToast(
          pair(
            `第 ${page + 1} 页无法读取，复制的文字有缺失。`,
            `Page ${page + 1} can’t be read: text is missing from the copy.`,
          ),
        )
  }

  #drag(event: DragEvent): void {
    if (!(event.target instanceof Text && this.#span)) return
    const text = textOf(this.#span, this.#options.texts)
    // Nobody would see that a part is missing.
    if (text === undefined) event.preventDefault()
    else {
      event.dataTransfer?.clearData()
      event.dataTransfer?.setData('text/plain', text)
    }
  }
}
