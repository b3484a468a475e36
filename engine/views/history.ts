import type { CDPSession, Protocol } from 'puppeteer-core'
import type { VisitedHistory } from '../../protocol/page_views.ts'
import type { LiveView } from './live_view.ts'

/** The back-forward list of a view, with what has happened to it since it was last read. */
export class ViewHistory {
  readonly #view: LiveView
  #knownEntryIds: readonly number[] = []
  #isReload = false

  constructor(view: LiveView) {
    this.#view = view
    view.session.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
      if (frameId === view.targetId) this.#isReload = navigationType.startsWith('reload')
    })
  }

  /** To be read when the window's element has told of a commit: the protocol's own events come too early. */
  async read(): Promise<VisitedHistory> {
    const { entries, currentIndex } = await readEntries(this.#view.session)
    const current = entries[currentIndex]
    const known = this.#knownEntryIds
    this.#knownEntryIds = entries.map(({ id }) => id)
    return {
      url: current?.url ?? '',
      title: current?.title ?? '',
      isReload: this.#isReload,
      update: {
        didReplaceEntry: known.length === entries.length && !known.includes(current?.id ?? 0),
        history: {
          currentIndex,
          list: entries.map(({ id, url, userTypedURL, title }, index) => ({
            entryId: id,
            index,
            offset: index - currentIndex,
            originalUrl: userTypedURL || url,
            title,
            url,
          })),
        },
      },
    }
  }

  async goTo(entryId: number): Promise<void> {
    await this.#view.session.send('Page.navigateToHistoryEntry', { entryId })
  }
}

function readEntries(session: CDPSession): Promise<Protocol.Page.GetNavigationHistoryResponse> {
  return session.send('Page.getNavigationHistory')
}
