import type { Channels } from '../../host/channels.ts'
import { inTime } from '../../host/time_limit.ts'
import type { DocumentLayout } from '../../protocol/framed_document.ts'
import { pageViewCommands as commands } from '../../protocol/page_views.ts'
import type { LiveView } from './live_view.ts'

interface BlockOfDocument {
  readonly totalBytes: number
  readonly block: string
}

const blockBytes = 2 ** 23
/** The window reads the whole document at once. */
const longestBytes = 2 ** 26
/** Who reads the page waits for it. */
const arrivesWithinMs = 10_000
/** Only while it loads does the viewer have a promise. Until somebody enters its password, a document doesn't arrive. */
const arrival = `new Promise((resolve) => {
  const givesUpAt = performance.now() + ${arrivesWithinMs}
  const look = () => {
    const { documentDimensions, loaded, shadowRoot } = globalThis.viewer ?? {}
    const isThere = !!documentDimensions && !loaded
    const isLocked = !!shadowRoot?.querySelector('viewer-password-dialog')
    if (isThere || isLocked || performance.now() > givesUpAt) resolve(isThere)
    else setTimeout(look, 50)
  }
  look()
})`

/** The engine finds nothing in the PDFs inside pages, and says nothing of their text. So the window reads them too. */
export function serveDocumentTexts(
  channels: Channels,
  viewOf: (viewId: number) => LiveView,
  { offerPicture: offer }: { readonly offerPicture: (bytes: Uint8Array) => string },
): void {
  channels.serve(commands.openFramedDocuments, async ({ viewId }) => {
    const view = viewOf(viewId)
    const opened = []
    for (const viewerId of view.frames.ids().filter((id) => isDocumentViewer(view, id))) {
      const frameId = view.frames.ids().find((id) => view.frames.get(id)?.parentId === viewerId)
      if (frameId === undefined) continue
      const layout = (await evaluate(view, viewerId, 'viewer.documentDimensions')) as
        | DocumentLayout
        | undefined
      if (!layout || !(await view.find.beginDocumentText(frameId, layout))) continue
      const bytes = await readDocument(view, viewerId)
      if (bytes) opened.push({ frameId, layout, path: offer(bytes) })
    }
    return opened
  })
  channels.serve(commands.openFramedPdf, async ({ viewId, frameId }) => {
    const view = viewOf(viewId)
    const viewerId = view.frames.ids().find((id) => view.frames.get(id)?.parentId === frameId)
    if (viewerId === undefined) return undefined
    const hasArrived = await inTime(arrivesWithinMs, evaluate(view, viewerId, arrival))
    const bytes = hasArrived ? await readDocument(view, viewerId) : undefined
    return bytes ? offer(bytes) : undefined
  })
}

/** The frame with the engine's bars. The document itself lies in another one inside. */
export function isDocumentViewer({ frames }: LiveView, frameId: string): boolean {
  return frames.get(frames.get(frameId)?.parentId ?? '')?.isPdf === true
}

async function readDocument(view: LiveView, viewerId: string): Promise<Uint8Array | undefined> {
  const blocks: Buffer[] = []
  let [from, total] = [0, 1]
  while (from < total) {
    // How long it is comes with the first block.
    const size = from && Math.min(blockBytes, total - from)
    const read = (await evaluate(
      view,
      viewerId,
      `viewer.currentController.getSaveDataBlock('ORIGINAL', ${from}, ${size}).then((read) =>
        ({ block: new Uint8Array(read.dataToSave).toBase64(), totalBytes: read.totalFileSize }))`,
    )) as BlockOfDocument | undefined
    if (!read?.block || read.totalBytes > longestBytes) break
    const block = Buffer.from(read.block, 'base64')
    blocks.push(block)
    from += block.length
    total = read.totalBytes
  }
  await evaluate(view, viewerId, 'viewer.currentController.releaseSaveInBlockBuffers()')
  return from === total ? Buffer.concat(blocks) : undefined
}

/** Among the viewer's own scripts. Nothing when it is another one than we know. */
async function evaluate({ frames }: LiveView, viewerId: string, expression: string): Promise<unknown> {
  const session = frames.get(viewerId)?.session
  const options = { expression, awaitPromise: true, returnByValue: true }
  const answer = await session?.send('Runtime.evaluate', options)
  return answer?.exceptionDetails ? undefined : answer?.result.value
}
