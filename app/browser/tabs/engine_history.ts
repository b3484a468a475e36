import type { WebHistory, WebHistoryItem } from '../../../protocol/web_view/web_view.ts'
import { isSupportedLinkUrl } from '../../platform/link_checks.ts'
import { resolveInternalPage } from './internal_pages.ts'
import { append, changeEntry, currentEntry, moveTo, type TabNavigationHistory } from './navigation_history.ts'
import { cleanNavigationText, isSameNavigationTarget } from './navigation_targets.ts'

/** A change of a tab's history as the core is told it. */
export type HistoryChange =
  | { readonly kind: 'append'; readonly url: string }
  | { readonly kind: 'address'; readonly index: number; readonly url: string }
  | { readonly kind: 'title'; readonly index: number; readonly title: string }
  | { readonly kind: 'position'; readonly index: number }
  /** The page of the entry has come. */
  | {
      readonly kind: 'visit'
      readonly index: number
      readonly navigation: number
      readonly isWaking: boolean
    }
  | { readonly kind: 'forgetOldest'; readonly count: number }

/** An entry that the engine did not have, so that its address was loaded anew. */
export interface ReopenedEntry {
  readonly index: number
  readonly url: string
  /** Whether a document has come since. */
  readonly hasCommitted: boolean
  /** One of our own pages shows it, and stays until something else comes in its place. */
  readonly isBehind?: boolean
  /** What is there in its place is the page of a load that failed. */
  readonly isFallback?: boolean
  /** Something else has been asked for since. */
  readonly isLeft?: boolean
}

export interface EngineReport {
  /** The list before this one; none from a new page. */
  readonly before?: WebHistory | undefined
  readonly now: WebHistory
  /** Every navigation has a number of its own. */
  readonly navigation: number
  /** A tab that was asleep shows again what it had shown. */
  readonly isWaking?: boolean
  /** What the current entry shows has come since the last report, or never will. */
  readonly arrival?: 'page' | 'failure' | undefined
  readonly reopened?: ReopenedEntry | undefined
  /** The index of the entry that the person goes to. */
  readonly aim?: number | undefined
  /** One of our own pages covers the live one, whose doings are no steps of the person then. */
  readonly isCovered?: boolean
}

interface FollowedHistory {
  readonly history: TabNavigationHistory
  readonly changes: readonly HistoryChange[]
  /** Whether the reopened entry has found its place. */
  readonly hasReopened: boolean
}

/**
 * Brings a tab's history in line with the engine's list. Entries are told apart by the engine's numbers, never by
 * their addresses, which repeat. The tab's list may hold more: our own pages, and what an earlier page had.
 */
export function followEngine(start: TabNavigationHistory, report: EngineReport): FollowedHistory {
  const follower = new Follower(start, report)
  if (report.isCovered) follower.followCovered()
  else follower.follow()
  return follower
}

class Follower implements FollowedHistory {
  history: TabNavigationHistory
  readonly changes: HistoryChange[] = []
  hasReopened = false
  #hasAppended = false
  readonly #report: EngineReport
  readonly #before: readonly WebHistoryItem[]
  readonly #items: readonly WebHistoryItem[]
  readonly #shown: WebHistoryItem | undefined
  readonly #shownBefore: WebHistoryItem | undefined

  constructor(history: TabNavigationHistory, report: EngineReport) {
    this.history = history
    this.#report = report
    const { before, now } = report
    this.#before = before?.list ?? []
    this.#items = now.list ?? []
    this.#shown = this.#items[now.currentIndex ?? -1]
    this.#shownBefore = this.#before[before?.currentIndex ?? -1]
  }

  follow(): void {
    if (!this.#shown) return
    /** The tab's entry behind which a new one of the engine's goes. */
    let place: number | undefined
    for (const [position, item] of this.#items.entries()) {
      const known = this.#indexOf(item)
      if (known !== undefined) {
        place = item.entryId === this.#shownBefore?.entryId ? this.#behindOwnPages(known) : known
        this.#describe(known, item)
      } else if (this.#isNew(item)) {
        place = this.#enter(item, position, this.#wasThere(item) ? undefined : place)
      }
    }
    // The tab may stand at a page of our own, or be on its way: it moves only when the engine has. A new entry was
    // shown when it was made, even if the engine has gone back since.
    const hasMoved = this.#shown.entryId !== this.#shownBefore?.entryId || this.#hasAppended
    const index = this.#indexOf(this.#shown)
    if (index !== undefined && hasMoved) this.#moveTo(index)
    if (index !== undefined && this.#report.arrival === 'page') this.#visit(index, this.#shown)
  }

  /** The entry of the covered page follows it, so that the way back leads to what it shows by then. */
  followCovered(): void {
    const covered = this.#shownBefore && this.#indexOf(this.#shownBefore)
    if (!this.#shown || covered === undefined || this.#indexOf(this.#shown) !== undefined) return
    if (this.#isNew(this.#shown)) this.#replace(covered, this.#shown)
  }

  #indexOf({ entryId }: WebHistoryItem): number | undefined {
    const index = this.history.entries.findIndex(({ engineId }) => engineId === entryId)
    return index < 0 ? undefined : index
  }

  /** What the tab's history has dropped comes back only when it is shown again. */
  #isNew(item: WebHistoryItem): boolean {
    return (!this.#wasThere(item) || item === this.#shown) && isSupportedLinkUrl(item.url ?? '')
  }

  #wasThere(item: WebHistoryItem): boolean {
    return this.#before.some(({ entryId }) => entryId === item.entryId)
  }

  #enter(item: WebHistoryItem, position: number, place = this.history.currentIndex): number {
    const index = this.#reopenedIndex(item) ?? this.#renumberedIndex(item) ?? this.#vanishedIndex(position)
    if (index !== undefined) {
      this.#replace(index, item)
      return index
    }
    if (place !== undefined) this.#moveTo(place)
    const url = item.url ?? ''
    this.history = append(this.history, { url, engineId: item.entryId })
    this.changes.push({ kind: 'append', url })
    this.#hasAppended = true
    const added = this.history.entries.length - 1
    this.#visit(added, item)
    this.#describe(added, item)
    return added
  }

  #reopenedIndex(item: WebHistoryItem): number | undefined {
    const { reopened } = this.#report
    if (!reopened || this.hasReopened) return undefined
    const { url: wanted, hasCommitted, isLeft } = reopened
    const isAskedFor =
      [item.url, item.originalUrl].some((url) => isSameNavigationTarget(url, wanted)) ||
      (!isLeft && (this.#before.length === 0 || (hasCommitted && item === this.#shown)))
    if (!isAskedFor) return undefined
    this.hasReopened = true
    return reopened.index
  }

  /** Whoever comes back to a site that keeps apart from others finds its entry with a new number. */
  #renumberedIndex(item: WebHistoryItem): number | undefined {
    const { aim = -1 } = this.#report
    const { engineId, url } = this.history.entries[aim] ?? {}
    const isGone = engineId !== undefined && !this.#has({ entryId: engineId })
    return isGone && item === this.#shown && isSameNavigationTarget(item.url, url) ? aim : undefined
  }

  /** The entry whose place in the engine's list a new one has taken: a redirect by the page, or a load of the same. */
  #vanishedIndex(position: number): number | undefined {
    const previous = this.#items[position - 1]
    const place = previous ? this.#before.findIndex(({ entryId }) => entryId === previous.entryId) + 1 : 0
    const vanished = this.#before[place]
    if ((previous && place === 0) || !vanished || this.#has(vanished)) return undefined
    const next = this.#before[place + 1]
    const nextStays = next !== undefined && next.entryId === this.#items[position + 1]?.entryId
    return vanished === this.#shownBefore || nextStays ? this.#indexOf(vanished) : undefined
  }

  #has({ entryId }: Pick<WebHistoryItem, 'entryId'>): boolean {
    return this.#items.some((item) => item.entryId === entryId)
  }

  #replace(index: number, item: WebHistoryItem): void {
    this.history = changeEntry(this.history, index, { engineId: item.entryId })
    this.#describe(index, item)
  }

  #describe(index: number, item: WebHistoryItem): void {
    const { url = '', title } = item
    if (!isSupportedLinkUrl(url)) return
    if (this.history.entries[index]?.url !== url) {
      this.history = changeEntry(this.history, index, { url, title: undefined, visitedAtMs: Date.now() })
      this.changes.push({ kind: 'address', index, url })
      this.#visit(index, item)
    }
    const text = cleanNavigationText(title, url)
    if (text === undefined || text === this.history.entries[index]?.title) return
    this.history = changeEntry(this.history, index, { title: text })
    this.changes.push({ kind: 'title', index, title: text })
  }

  /** A load that fails leaves an entry behind, but no page that anybody has seen. */
  #visit(index: number, item: WebHistoryItem): void {
    const { arrival, navigation, isWaking = false } = this.#report
    const isTold = this.changes.some((change) => change.kind === 'visit' && change.index === index)
    if (isTold || (item === this.#shown && arrival === 'failure')) return
    this.changes.push({ kind: 'visit', index, navigation, isWaking })
  }

  #behindOwnPages(index: number): number {
    const { currentIndex = -1 } = this.history
    const url = currentEntry(this.history)?.url
    return currentIndex > index && url && resolveInternalPage(url) !== 'webView' ? currentIndex : index
  }

  #moveTo(index: number): void {
    if (index === this.history.currentIndex) return
    this.history = moveTo(this.history, index)
    this.changes.push({ kind: 'position', index })
  }
}
