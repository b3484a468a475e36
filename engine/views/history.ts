import type { CDPSession, Protocol } from 'puppeteer-core'
import type { VisitedHistory } from '../../protocol/page_views.ts'
import type { LiveView } from './live_view.ts'
import { PassedEntries } from './passed_entries.ts'

/** The back-forward list of a view, with what has happened to it since it was last read. */
export class ViewHistory {
  readonly #view: LiveView
  readonly #passed: PassedEntries
  #known: Protocol.Page.GetNavigationHistoryResponse = { entries: [], currentIndex: -1 }
  #isReload = false

  constructor(view: LiveView) {
    this.#view = view
    this.#passed = new PassedEntries(view)
    view.session.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
      if (frameId === view.targetId) this.#isReload = navigationType.startsWith('reload')
    })
  }

  /** To be read when the window's element has told of a commit: the protocol's own events come too early. */
  async read(): Promise<VisitedHistory> {
    const known = this.#known
    this.#known = await readEntries(this.#view.session)
    const { entries, currentIndex } = this.#known
    const current = entries[currentIndex]
    this.#passed.follow(
      entries.map(({ id }) => id),
      currentIndex,
    )
    return {
      url: current?.url ?? '',
      title: current?.title ?? '',
      isReload: this.#isReload,
      passedEntryIds: [...this.#passed.ids],
      update: {
        didReplaceEntry: hasReplacedEntry(known, this.#known),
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
    const { navigations, session } = this.#view
    await navigations.begin(() => session.send('Page.navigateToHistoryEntry', { entryId }))
  }
}

/** A full list loses its oldest entry with each new one, and the current one then stays where it was too. */
function hasReplacedEntry(
  { entries: known, currentIndex: knownIndex }: Protocol.Page.GetNavigationHistoryResponse,
  { entries, currentIndex }: Protocol.Page.GetNavigationHistoryResponse,
): boolean {
  const [before, now] = [known[knownIndex], entries[currentIndex]]
  return (
    knownIndex === currentIndex &&
    known[knownIndex - 1]?.id === entries[currentIndex - 1]?.id &&
    (before?.id !== now?.id || before?.url !== now?.url)
  )
}

function readEntries(session: CDPSession): Promise<Protocol.Page.GetNavigationHistoryResponse> {
  return session.send('Page.getNavigationHistory')
}
