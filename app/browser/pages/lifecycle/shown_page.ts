import type { DocumentState, LastDocumentState } from '../../../../protocol/page_reports.ts'
import { isSameStep, type KeptDocument, type LeftPage } from './left_pages.ts'

/** What the page that is there holds, as far as it has told. */
export class ShownPage {
  /** When it was last asked, or what it was given. */
  #known: LeftPage | undefined
  /** When it was about to be left, unless it has been asked since. */
  #last: LeftPage | undefined
  /** The same, when it is left by sending a form. */
  #lastIfSent: LeftPage | undefined

  know(page: LeftPage | undefined): void {
    this.#known = page
    this.#last = undefined
  }

  /** It is about to be left, and could still stay. */
  noteLast(page: Omit<LeftPage, 'documents'>, { scrollPlaces, fields, sent }: LastDocumentState): void {
    const leaveWith = (fields: DocumentState['fields']): LeftPage => {
      return { ...page, documents: [{ url: page.url, isMainFrame: true, scrollPlaces, fields }] }
    }
    const others = fields.filter(({ index }) => !sent.some((field) => field.index === index))
    this.#last = leaveWith(fields)
    this.#lastIfSent = leaveWith([...sent.map((field) => ({ ...field, isSent: true })), ...others])
  }

  /** What has just been sent is still wanted by whoever comes back. */
  noteSent(): void {
    this.#last &&= this.#lastIfSent
  }

  get isBeingLeft(): boolean {
    return this.#last !== undefined
  }

  get frames(): readonly KeptDocument[] {
    return this.#known?.documents.filter(({ isMainFrame }) => !isMainFrame) ?? []
  }

  /** As whoever comes back wants to find it. */
  get content(): LeftPage | undefined {
    if (!this.#last) return this.#known
    const isSame = this.#known && isSameStep(this.#known, this.#last)
    return { ...this.#last, documents: [...this.#last.documents, ...(isSame ? this.frames : [])] }
  }
}
