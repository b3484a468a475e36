import { supportFiles } from '../../../protocol/host_channels.ts'
import { callHost } from '../../platform/host_channels.ts'

/** The remote list as it was received, and what its server said about it. */
export interface ReleaseNotesCacheEntry {
  readonly body: string
  readonly etag?: string | undefined
  readonly lastModified?: string | undefined
  readonly fetchedAtMs: number
}

const bodyFile = 'release_notes_cache.json'
const metaFile = 'release_notes_cache_meta.json'

export async function writeReleaseNotesCache(entry: ReleaseNotesCacheEntry): Promise<void> {
  const { body, etag = null, lastModified = null, fetchedAtMs } = entry
  await callHost(supportFiles.write, { name: bodyFile, text: body })
  const meta = { etag, lastModified, fetchedAtMs, digest: await digestOf(body) }
  await callHost(supportFiles.write, { name: metaFile, text: JSON.stringify(meta) })
}

/** Without what belongs to exactly this body, the server is asked for everything anew. */
export async function readReleaseNotesCache(): Promise<ReleaseNotesCacheEntry | undefined> {
  const body = await callHost(supportFiles.read, bodyFile)
  if (body === undefined) return undefined
  const meta = readMeta(await callHost(supportFiles.read, metaFile))
  return meta && meta.digest === (await digestOf(body))
    ? {
        body,
        etag: meta.etag ?? undefined,
        lastModified: meta.lastModified ?? undefined,
        fetchedAtMs: meta.fetchedAtMs,
      }
    : { body, fetchedAtMs: 0 }
}

interface Meta {
  readonly etag?: string | null
  readonly lastModified?: string | null
  readonly fetchedAtMs: number
  readonly digest: unknown
}

function readMeta(text: string | undefined): Meta | undefined {
  try {
    const meta = JSON.parse(text ?? 'null') as Meta | null
    const isText = (value: unknown) => value === undefined || value === null || typeof value === 'string'
    const isSound =
      meta && Number.isInteger(meta.fetchedAtMs) && isText(meta.etag) && isText(meta.lastModified)
    return isSound ? meta : undefined
  } catch {
    return undefined
  }
}

async function digestOf(text: string): Promise<string> {
  return new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text))).toHex()
}
