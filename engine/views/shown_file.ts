import { inTime } from '../../host/time_limit.ts'
import type { SavedFile, ShownFile } from '../../protocol/page_files.ts'
import type { LiveView } from './live_view.ts'

/** All of it travels at once. What is longer is asked for once more. */
export const longestCopyBytes = 2 ** 25
/** The engine's cache may be busy with a film that still comes. */
const copyLimitMs = 3000

/** What the view shows, unless that is a page. */
export async function takeShownFile(
  view: LiveView,
  keepCopy: (bytes: Uint8Array) => Promise<SavedFile>,
): Promise<ShownFile | undefined> {
  const asked = view.worlds.ask('shownFile', null).catch(() => null)
  const file = (await asked) as Pick<ShownFile, 'isSandboxed'> | null
  const frame = view.frames.get(view.targetId)
  if (!file || !frame) return undefined
  const { headers, method = 'GET', content } = frame.shown ?? {}
  const url = frame.document.url.replace(/#.*/s, '')
  const bytes = content ?? (await inTime(copyLimitMs, readCopy(view, url, headers?.length)))
  return {
    ...file,
    copy: bytes && (await keepCopy(bytes)),
    isRepeatable: method === 'GET',
    request: {
      contentDisposition: headers?.disposition,
      contentLength: bytes?.length ?? -1,
      mimeType: headers?.mimeType,
      textEncodingName: headers?.charset,
      url,
      userAgent: view.settings.userAgent,
    },
  }
}

/** Byte for byte, and without asking the server. The engine has texts only as it has read them. */
async function readCopy({ session, targetId }: LiveView, url: string, sentBytes = -1) {
  if (sentBytes > longestCopyBytes) return undefined
  const resource = { frameId: targetId, url }
  const copy = await session.send('Page.getResourceContent', resource).catch(() => undefined)
  if (!copy?.base64Encoded) return undefined
  const bytes = Buffer.from(copy.content, 'base64')
  return sentBytes < 0 || bytes.length === sentBytes ? bytes : undefined
}
