import { atom } from 'jotai'
import { store } from '../../platform/store.ts'
import { logWarning } from '../../telemetry/app_logger.ts'
import { publicSite } from '../site.ts'
import type { ReleaseNoteEntry } from './release_notes_json.ts'
import { currentAppVersion, loadReleaseNotes, mergedReleaseNotes } from './release_notes_source.ts'
import { isNewer, type ReleaseVersion } from './release_version.ts'

/** Up to the installed version, the newest first. */
export interface ReleaseNotesFeed {
  readonly currentVersion: ReleaseVersion
  readonly entries: readonly ReleaseNoteEntry[]
  /** Whether the site knows this version: without notes there, it has none. */
  readonly remoteCoversCurrent: boolean
}

const feed = atom<ReleaseNotesFeed | 'loading' | 'failed'>('loading')
export const releaseNotesFeedProvider = atom((get) => get(feed))

/** Shows what is here at once, and then what the public site says, where there is one. */
export async function refreshReleaseNotesFeed(): Promise<void> {
  try {
    if (typeof store.get(feed) === 'string') {
      store.set(feed, 'loading')
      show(await mergedReleaseNotes())
    }
    if (publicSite === undefined) return
    const { entries, newestRemoteVersion: newest } = await loadReleaseNotes({ online: true })
    show(entries, newest)
  } catch (error) {
    logWarning('release_notes_refresh_failed', { scope: 'ReleaseNotes', error })
    store.set(feed, 'failed')
  }
}

function show(entries: readonly ReleaseNoteEntry[], newestRemote?: ReleaseVersion): void {
  const currentVersion = currentAppVersion()
  store.set(feed, {
    currentVersion,
    entries: entries.filter(({ version }) => !isNewer(version, currentVersion)),
    remoteCoversCurrent: newestRemote !== undefined && !isNewer(currentVersion, newestRemote),
  })
}
