import { downloadedFiles } from '../../../../protocol/downloaded_files.ts'
import { DownloadContentSource, type DownloadItem } from '../../../../protocol/downloads.ts'
import type { ExtensionCaller } from '../../../../protocol/extension_runtime.ts'
import { browserDownloadService, tellDownloadStarted } from '../../../browser/downloads/downloads.ts'
import type { OperationResult } from '../../../core_bridge/runtime/repository_support.ts'
import { callHost } from '../../../platform/host_channels.ts'
import type { WindowFamily } from '../family.ts'
import { meetsAny } from '../tabs/tab_record.ts'

interface DownloadOptions {
  readonly url: string
  readonly filename?: string
  readonly saveAs?: boolean
  readonly conflictAction?: string
  readonly headers?: readonly { readonly name: string; readonly value: string }[]
}

interface DownloadQuery {
  readonly query?: readonly string[]
  readonly limit?: number
  readonly orderBy?: readonly string[]
  readonly [field: string]: unknown
}

const mostListed = 1000
const states = {
  queued: 'in_progress',
  inProgress: 'in_progress',
  paused: 'in_progress',
  completed: 'complete',
  failed: 'interrupted',
  canceled: 'interrupted',
} as const

function finish<T>(result: OperationResult<T>): T {
  if (result.outcome === 'success') return result.value
  throw result.outcome === 'failure' ? result.error : new Error('The download operation was cancelled.')
}

/** The same one at each start, as extensions remember it. */
async function numberOf(id: string): Promise<number> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(id))
  return new DataView(digest).getUint32(0) & 0x7fffffff
}

type Shown = Omit<DownloadItem, 'isRepeatable' | 'isPrivate'>

async function toExtensionItem(item: Shown, isPrivate: boolean) {
  const { url, localPath, fileName, state, totalBytes, endedAtMs } = item
  return {
    id: await numberOf(item.id),
    url,
    finalUrl: url,
    filename: localPath ?? fileName,
    state: states[state],
    exists: localPath !== undefined && (await callHost(downloadedFiles.isThere, { path: localPath })),
    paused: state === 'paused',
    canResume: state === 'paused',
    bytesReceived: item.receivedBytes,
    totalBytes: totalBytes ?? -1,
    fileSize: totalBytes ?? -1,
    startTime: new Date(item.startedAtMs).toISOString(),
    ...(endedAtMs !== undefined && { endTime: new Date(endedAtMs).toISOString() }),
    mime: item.mimeType ?? '',
    ...(item.error !== undefined && { error: item.error }),
    danger: 'safe',
    incognito: isPrivate,
  }
}

/** The file itself, when the extension has it already. */
async function contentOf(url: string): Promise<DownloadContentSource | undefined> {
  if (!/^data:/i.test(url)) return undefined
  const content = await (await fetch(url)).arrayBuffer()
  return DownloadContentSource.of.bytes({ field0: new Uint8Array(content) })
}

/** No path leads out of the folder for downloads. */
function nameOf(filename: string | undefined): string {
  return filename?.split(/[\\/]/).at(-1)?.trim() || 'download.bin'
}

export const downloads: WindowFamily = {
  async download({ origins }: ExtensionCaller, options: DownloadOptions | null) {
    if (!options) throw new Error('Download options are required.')
    const { url, filename, saveAs, conflictAction = 'uniquify', headers = [] } = options
    if (saveAs || conflictAction !== 'uniquify')
      throw new Error('Interactive save and overwrite policies are unavailable.')
    const outcome = finish(
      await browserDownloadService.createDownload({
        url,
        fileName: nameOf(filename),
        headers,
        sendsCookies: false,
        localHosts: meetsAny(origins, url) ? [new URL(url).hostname] : [],
        contentSource: await contentOf(url),
      }),
    )
    if (outcome.tag !== 'claimed') throw new Error('The download was rejected.')
    tellDownloadStarted(outcome.field0)
    return numberOf(outcome.field0.id)
  },

  async search({ isAllowedInPrivate }: ExtensionCaller, query: DownloadQuery | null) {
    const { query: words = [], limit = 0, orderBy = [], ...wanted } = query ?? {}
    if (limit < 0) throw new Error('A nonnegative limit is required.')
    const items = finish(await browserDownloadService.listDownloads(mostListed))
    const known = items.filter(({ isPrivate }) => isAllowedInPrivate || !isPrivate)
    const found = await Promise.all(known.map((item) => toExtensionItem(item, item.isPrivate)))
    const isWanted = (item: Readonly<Record<string, unknown>>) =>
      Object.entries(wanted).every(([field, value]) => value == null || item[field] === value) &&
      words.every((word) => `${item.filename} ${item.url}`.toLowerCase().includes(word.toLowerCase()))
    return inOrder(found.filter(isWanted), orderBy).slice(0, limit || undefined)
  },
}

/** A name with a minus before it puts the largest first. */
function inOrder<T extends Readonly<Record<string, unknown>>>(
  items: readonly T[],
  fields: readonly string[],
): readonly T[] {
  return items.toSorted((one, other) => {
    for (const field of fields) {
      const [first, second] = field.startsWith('-') ? [other, one] : [one, other]
      const name = field.replace(/^-/, '')
      const [left = '', right = ''] = [first[name], second[name]] as (string | number | undefined)[]
      if (left !== right) return left < right ? -1 : 1
    }
    return 0
  })
}
