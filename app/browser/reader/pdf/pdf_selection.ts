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

/** What is selected of a document. The engine knows only the few pages that have their text on the screen. */
export class PdfSelection {
  readonly #options: PdfSelectionOptions
  #isPreparing = false
  #lastCopy = new AbortController()

  constructor(options: PdfSelectionOptions) {
    const { container, signal } = options
    this.#options = options
    document.addEventListener('selectionchange', () => void this.#prepare(), { signal })
    document.addEventListener('copy', (event) => this.#copy(event), { capture: true, signal })
    container.addEventListener('dragstart', (event) => this.#drag(event), { signal })
    container.addEventListener('keydown', (event) => this.#selectToEnd(event), { signal })
    document.addEventListener('selectstart', (event) => this.#selectAll(event), { signal })
  }

  /** None where nothing of the document is selected. */
  get current(): TextSpan | undefined {
    const [one, other] = this.#ends
    const span = one && other && spanBetween(one, other)
    if (!span) return undefined
    const { start, end } = span
    const isEmpty = start.page === end.page && start.piece === end.piece && start.offset === end.offset
    return isEmpty ? undefined : span
  }

  /** From zero, where it begins and ends, also when it is only a place between two letters. */
  get pages(): readonly number[] {
    return this.#ends.map(({ page }) => page)
  }

  get #ends(): readonly TextPlace[] {
    const { anchorNode, anchorOffset = 0, focusNode, focusOffset = 0 } = getSelection() ?? {}
    if (!anchorNode || !focusNode || !this.#has(anchorNode)) return []
    return [this.#placeOf(anchorNode, anchorOffset), this.#placeOf(focusNode, focusOffset)]
  }

  get #pages(): Element {
    return this.#options.container.firstElementChild as Element
  }

  #has(node: Node | null): boolean {
    return this.#options.container.contains(node)
  }

  #placeOf(node: Node, offset: number): TextPlace {
    const page = (node instanceof Element ? node : node.parentElement)?.closest<HTMLElement>('.page')
    return page
      ? this.#placeIn(Number(page.dataset.pageNumber) - 1, node, offset)
      : this.#placeAround(node, offset)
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
    const { start, end } = this.current ?? {}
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

  #selectToEnd(event: KeyboardEvent): void {
    const { key, ctrlKey, shiftKey, target } = event
    const isWanted = ctrlKey && shiftKey && (key === 'Home' || key === 'End')
    if (!isWanted || isTextEditedIn(target) || this.#ends.length === 0) return
    event.preventDefault()
    const { container } = this.#options
    getSelection()?.extend(this.#pages, key === 'Home' ? 0 : this.#pages.childElementCount)
    container.scrollTop = key === 'Home' ? 0 : container.scrollHeight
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
    const span = this.current
    if (!(event.target instanceof Text && span)) return
    const text = textOf(span, this.#options.texts)
    // Nobody would see that a part is missing.
    if (text === undefined) event.preventDefault()
    else {
      event.dataTransfer?.clearData()
      event.dataTransfer?.setData('text/plain', text)
    }
  }
}
