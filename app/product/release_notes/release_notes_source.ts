import { type ReleaseNotesAnswer, remoteReleaseNotes } from '../../../protocol/release_notes.ts'
import { callHost } from '../../platform/host_channels.ts'
import { startRecord } from '../../platform/start_record.ts'
import { logWarning } from '../../telemetry/app_logger.ts'
import { readReleaseNotesCache, writeReleaseNotesCache } from './release_notes_cache.ts'
import { parseReleaseNotesJson, type ReleaseNoteEntry, readReleaseNotes } from './release_notes_json.ts'
import {
  compareReleaseVersions,
  isNewer,
  parseReleaseVersion,
  type ReleaseVersion,
  releaseVersionText,
  splitIdentifiers,
} from './release_version.ts'

export interface ReleaseNotesLoadResult {
  /** The newest first. */
  readonly entries: readonly ReleaseNoteEntry[]
  /** Whether the site has just been asked. */
  readonly remoteFetched: boolean
  readonly newestRemoteVersion?: ReleaseVersion | undefined
}

/** The version that runs. */
export function currentAppVersion(): ReleaseVersion {
  const version = parseReleaseVersion(startRecord.appVersion.trim())
  const build = startRecord.buildNumber.trim()
  return build === '' ? version : { ...version, build: splitIdentifiers(build) }
}

/** For so long the answer of the site is not asked for again. */
const freshForMs = 30_000

let shipped: Promise<readonly ReleaseNoteEntry[]> | undefined
let fetching: Promise<readonly ReleaseNoteEntry[]> | undefined
let latest: { readonly entries: readonly ReleaseNoteEntry[]; readonly atMs: number } | undefined

function shippedReleaseNotes(): Promise<readonly ReleaseNoteEntry[]> {
  shipped ??= import('./shipped_release_notes.json', { with: { type: 'json' } }).then((file) =>
    readReleaseNotes(file.default),
  )
  return shipped
}

/** The list of the public site. With `force` it is asked even if it has just answered. */
export function fetchRemoteReleaseNotes({ force = false } = {}): Promise<readonly ReleaseNoteEntry[]> {
  if (fetching) return fetching
  if (!force && latest && Date.now() - latest.atMs < freshForMs) return Promise.resolve(latest.entries)
  fetching = fetchNow().finally(() => {
    fetching = undefined
  })
  return fetching
}

/** The next question goes to the site again. */
export function forgetRemoteReleaseNotes(): void {
  latest = undefined
}

async function fetchNow(): Promise<readonly ReleaseNoteEntry[]> {
  const cached = await readValidCache()
  const { etag, lastModified } = cached ?? {}
  const answer = await callHost(remoteReleaseNotes.get, { etag, lastModified })
  const entries = answer.status === 304 && cached ? cached.entries : await adopt(answer)
  latest = { entries, atMs: Date.now() }
  return entries
}

/** What can't be read leaves the copy that is here as it was. */
async function adopt({ status, etag, lastModified, body }: ReleaseNotesAnswer) {
  if (status !== 200) throw new Error(`Release notes HTTP ${status}`)
  const text = new TextDecoder('utf-8', { fatal: true }).decode(body)
  const entries = parseReleaseNotesJson(text)
  await writeReleaseNotesCache({ body: text, etag, lastModified, fetchedAtMs: Date.now() }).catch(warn)
  return entries
}

async function readValidCache() {
  try {
    const cached = await readReleaseNotesCache()
    return cached && { ...cached, entries: parseReleaseNotesJson(cached.body) }
  } catch (error) {
    warn(error)
    return undefined
  }
}

/** What shipped with the browser, and over it what the site said last. */
export async function mergedReleaseNotes(): Promise<readonly ReleaseNoteEntry[]> {
  const known = [...(await shippedReleaseNotes()), ...((await readValidCache())?.entries ?? [])]
  const byVersion = new Map(known.map((entry) => [releaseVersionText(entry.version), entry]))
  return [...byVersion.values()].sort((a, b) => compareReleaseVersions(b.version, a.version))
}

export async function loadReleaseNotes({ online }: { online: boolean }): Promise<ReleaseNotesLoadResult> {
  if (online) {
    try {
      const remote = await fetchRemoteReleaseNotes()
      const newest = remote[0]?.version
      const newerShipped = newest
        ? (await shippedReleaseNotes()).filter(({ version }) => isNewer(version, newest))
        : []
      return { entries: [...newerShipped, ...remote], remoteFetched: true, newestRemoteVersion: newest }
    } catch (error) {
      warn(error)
    }
  }
  return { entries: await mergedReleaseNotes(), remoteFetched: false }
}

function warn(error: unknown): void {
  logWarning('release_notes_refresh_failed', { scope: 'ReleaseNotes', error })
}
