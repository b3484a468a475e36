import type { ReleaseNotesFeed } from './release_notes_feed.ts'
import type { ReleaseNoteEntry } from './release_notes_json.ts'
import { isNewer, isSameVersion, type ReleaseVersion, tryParseReleaseVersion } from './release_version.ts'

export interface ShownNotes {
  readonly isHistory: boolean
  readonly entries: readonly ReleaseNoteEntry[]
  /** There is something to switch between. */
  readonly hasModes: boolean
  /** What an upgrade has brought, where that is more than one version. */
  readonly upgrade?: { readonly from: ReleaseVersion; readonly count: number } | undefined
  /** Counts as seen when the page of an upgrade has been seen; none for a page that somebody has opened. */
  readonly seen?: ReleaseVersion | undefined
}

/** What the page shows for its address. `choice` is the person's own, whether to see the history. */
export function shownNotes(feed: ReleaseNotesFeed, url: string, choice?: boolean): ShownNotes {
  const { entries, currentVersion, remoteCoversCurrent } = feed
  const query = URL.parse(url)?.searchParams
  const isLaunch = query?.get('launch') === 'true'
  const from = tryParseReleaseVersion(query?.get('from'))
  const current = entries.filter(({ version }) => isSameVersion(version, currentVersion))
  const gained = from ? entries.filter(({ version }) => isNewer(version, from)) : []
  const isOnlyInHistory = isLaunch && current.length === 0 && gained.length > 0
  const isHistory = choice ?? (isOnlyInHistory || query?.get('view') === 'cumulative')
  const shown = isHistory ? entries : current
  const isSettled = current.length > 0 || remoteCoversCurrent
  return {
    isHistory,
    entries: shown,
    hasModes: entries.length > 1 || (current.length === 0 && entries.length > 0),
    upgrade: from && gained.length > 1 ? { from, count: gained.length } : undefined,
    seen: isLaunch && shown.length > 0 ? (isSettled ? currentVersion : shown[0]?.version) : undefined,
  }
}
