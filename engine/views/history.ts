import type { CDPSession, Protocol } from 'puppeteer-core'
import { openingName } from '../../protocol/opening_address.ts'
import { cutText, longest } from '../../protocol/page_lengths.ts'
import type { VisitedHistory } from '../../protocol/page_views.ts'
import { EntryDocuments } from './entry_documents.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'
import { PassedEntries } from './passed_entries.ts'

/** The back-forward list of a view, with what has happened to it since it was last read. */
export class ViewHistory {
  readonly #view: LiveView
  readonly #passed: PassedEntries
  readonly #documents: EntryDocuments
  #known: Protocol.Page.GetNavigationHistoryResponse = { entries: [], currentIndex: -1 }
  #isReload = false
  /** Of all addresses that are too long to be listed. */
  #unlistedLength = 0

  constructor(view: LiveView) {
    this.#view = view
    this.#passed = new PassedEntries(view)
    this.#documents = new EntryDocuments(view)
    view.session.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
      if (frameId === view.targetId) this.#isReload = navigationType.startsWith('reload')
    })
    view.session.on('Page.navigatedWithinDocument', ({ url }) => this.#limitAddresses(url))
  }

  /** To be read when the window's element has told of a commit: the protocol's own events come too early. */
  async read(): Promise<VisitedHistory> {
    const known = this.#known
    this.#known = await readEntries(this.#view.session)
    const { entries, currentIndex } = this.#known
    const current = entries[currentIndex]
    const entryIds = entries.map(({ id }) => id)
    await this.#passed.follow(entryIds, currentIndex)
    if (current) await this.#view.keptAnswers?.noteEntry(current.id)
    return {
      url: current ? addressOf(current) : '',
      title: titleOf(current),
      isReload: this.#isReload,
      passedEntryIds: [...this.#passed.ids],
      entryIdsInPage: this.#documents.follow(entryIds, currentIndex, known.entries[known.currentIndex]?.id),
      framePlaces: this.#view.frames.places(),
      update: {
        didReplaceEntry: hasReplacedEntry(known, this.#known),
        history: {
          currentIndex,
          list: entries.map((entry, index) => ({
            entryId: entry.id,
            index,
            offset: index - currentIndex,
            originalUrl: addressOf({ url: entry.userTypedURL || entry.url }),
            title: titleOf(entry),
            url: addressOf(entry),
          })),
        },
      },
    }
  }

  /**
   * Each time, the engine tells the whole list. A page that fills it with endless addresses would keep it busy with
   * nothing else, so it forgets them, and what lies behind them is loaded anew.
   */
  #limitAddresses(url: string): void {
    if (url.length <= longest.storedAddress) return
    this.#unlistedLength += url.length
    if (this.#unlistedLength < longest.unlistedAddresses) return
    this.#unlistedLength = 0
    this.#view.session.send('Page.resetNavigationHistory').catch(ignoreIfGone)
  }

  async goTo(entryId: number): Promise<void> {
    const { keptAnswers, navigations, session } = this.#view
    keptAnswers?.wantEntry(entryId)
    await navigations.begin(() => session.send('Page.navigateToHistoryEntry', { entryId }))
  }
}

function titleOf(entry: Protocol.Page.NavigationEntry | undefined): string {
  return cutText(entry?.title ?? '', longest.title)
}

/** None when it is too long to be listed. Whoever goes back there needs only the entry's number. */
function addressOf({ url }: Pick<Protocol.Page.NavigationEntry, 'url'>): string {
  return url.length > longest.storedAddress ? '' : url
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

/** Without what the view has begun with. */
async function readEntries(session: CDPSession): Promise<Protocol.Page.GetNavigationHistoryResponse> {
  const { entries, currentIndex } = await session.send('Page.getNavigationHistory')
  const pages = entries.filter(({ url }) => !openingName(url))
  return { entries: pages, currentIndex: currentIndex - entries.length + pages.length }
}
