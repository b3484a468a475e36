import type { Protocol } from 'puppeteer-core'
import { chooseDownloadFileName } from '../../protocol/download_name.ts'
import { pageWorldName } from '../../protocol/page_world.ts'
import { toRead } from '../../protocol/pdf_address.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'
import { readPageScript } from './page_scripts.ts'
import type { ResponseHeaders } from './response_headers.ts'

const pdfType = 'application/pdf'

export function isPdf({ isToSave, mimeType }: ResponseHeaders): boolean {
  return mimeType === pdfType && !isToSave
}

/** The engine opens its viewer in no frame with restrictions, and would leave it empty. */
export async function isRestricted(view: LiveView, frameId: string): Promise<boolean> {
  const parentId = view.frames.get(frameId)?.parentId ?? ''
  const parent = view.frames.get(parentId)
  if (!parent) return false
  const { backendNodeId } = await parent.session.send('DOM.getFrameOwner', { frameId })
  const { node } = await parent.session.send('DOM.describeNode', { backendNodeId })
  const names = node.attributes?.filter((_, place) => place % 2 === 0)
  return names?.includes('sandbox') || isRestricted(view, parentId)
}

/** Leads to the document in a tab of its own. Its name needs no translation. */
export function linkToDocument(
  url: string,
  { disposition, mimeType }: ResponseHeaders,
): Omit<Protocol.Fetch.FulfillRequestRequest, 'requestId'> {
  const name = chooseDownloadFileName({ url, contentDisposition: disposition, contentLength: -1, mimeType })
  const page = linkPage(name, `href="${asText(url)}" target="_blank"`)
  const responseHeaders = [{ name: 'Content-Type', value: 'text/html; charset=utf-8' }]
  return { responseCode: 200, responseHeaders, body: Buffer.from(page).toString('base64') }
}

/** In a frame the engine's viewer shows the document. It runs in a frame of its own there, in a process of its own. */
export function followViewers(view: LiveView): void {
  let source: string | undefined
  view.onEachSession((session, aroundId = '') => {
    if (!view.frames.get(aroundId)?.isPdf) return
    source ??= readPageScript('document_viewer')
    for (const world of [{}, { worldName: pageWorldName }])
      session.send('Page.addScriptToEvaluateOnNewDocument', { source, ...world }).catch(ignoreIfGone)
  })
}

/**
 * A document that a page has made and shows in a window of its own. Only the page can hand it over: as a file. The tab then
 * reads that.
 */
export function takeMadeDocuments({ session, targetId }: LiveView): void {
  session.on('Page.frameNavigated', ({ frame: { id: frameId, url, mimeType } }) => {
    if (frameId !== targetId || mimeType !== pdfType || !url.startsWith('blob:')) return
    const html = linkPage('PDF', `href="${asText(toRead(url))}" download="document.pdf"`)
    const expression = `document.querySelector('a').click()`
    session.send('Page.setDocumentContent', { frameId, html }).catch(ignoreIfGone)
    session.send('Runtime.evaluate', { expression, userGesture: true }).catch(ignoreIfGone)
  })
}

function linkPage(name: string, target: string): string {
  return `<!doctype html><meta charset="utf-8"><title>${asText(name)}</title>
<style>
  :root { color-scheme: light dark }
  body { margin: 0; height: 100vh; display: grid; place-items: center; font: 14px/1.4 system-ui, sans-serif; background: light-dark(#f6f6f8, #1c1c1e) }
  a { display: grid; justify-items: center; gap: 10px; max-width: 80vw; padding: 16px 20px; border-radius: 16px; color: light-dark(#1c1c1e, #f2f2f7); overflow-wrap: anywhere; text-align: center; text-decoration: none }
  a:is(:hover, :focus-visible) { background: light-dark(#0000000d, #ffffff1a) }
  svg { fill: none; stroke: currentColor; stroke-width: 1.6; stroke-linejoin: round }
</style>
<a ${target}><svg width="40" height="40" viewBox="0 0 24 24" aria-hidden="true"><path d="M14 2.5H6a1.5 1.5 0 0 0-1.5 1.5v16A1.5 1.5 0 0 0 6 21.5h12a1.5 1.5 0 0 0 1.5-1.5V8ZM14 2.5V8h5.5M8.5 13h7M8.5 17h5"/></svg>${asText(name)}</a>`
}

function asText(text: string): string {
  return text.replace(/[&<>"]/g, (letter) => `&#${letter.charCodeAt(0)};`)
}
