import type { LiveView } from './live_view.ts'

/** Tells which entries of the history belong to one document, so that a step between them leaves no page. */
export class EntryDocuments {
  readonly #documents = new Map<number, number>()
  /** Since the list was last read. */
  #hasNewDocument = false
  #latest = 0

  constructor({ session, targetId }: LiveView) {
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id === targetId) this.#hasNewDocument = true
    })
  }

  /** To be told of the engine's list whenever it has been read. Answers the entries of the document that is shown. */
  follow(entryIds: readonly number[], currentIndex: number, shownId: number | undefined): number[] {
    const shown = this.#documents.get(shownId ?? 0)
    const ofNewEntries = shown === undefined || this.#hasNewDocument ? ++this.#latest : shown
    this.#hasNewDocument = false
    for (const id of entryIds) this.#documents.getOrInsert(id, ofNewEntries)
    const document = this.#documents.get(entryIds[currentIndex] ?? 0)
    return entryIds.filter((id) => this.#documents.get(id) === document)
  }
}
