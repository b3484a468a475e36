import type { Protocol } from 'puppeteer-core'
import { chooseDownloadFileName } from '../../protocol/download_name.ts'
import type { ResponseHeaders } from './response_headers.ts'

/** The engine's own viewer stays black in our pages, and ours reads what a tab shows. */
export function isUnreadableInFrame({ isToSave, mimeType }: ResponseHeaders): boolean {
  return mimeType === 'application/pdf' && !isToSave
}

/** Leads to the document in a tab of its own. Its name needs no translation. */
export function linkToDocument(
  url: string,
  { disposition, mimeType }: ResponseHeaders,
): Omit<Protocol.Fetch.FulfillRequestRequest, 'requestId'> {
  const name = chooseDownloadFileName({ url, contentDisposition: disposition, contentLength: -1, mimeType })
  const page = `<!doctype html><meta charset="utf-8"><title>${asText(name)}</title>
<style>
  :root { color-scheme: light dark }
  body { margin: 0; height: 100vh; display: grid; place-items: center; font: 14px/1.4 system-ui, sans-serif; background: light-dark(#f6f6f8, #1c1c1e) }
  a { display: grid; justify-items: center; gap: 10px; max-width: 80vw; padding: 16px 20px; border-radius: 16px; color: light-dark(#1c1c1e, #f2f2f7); overflow-wrap: anywhere; text-align: center; text-decoration: none }
  a:is(:hover, :focus-visible) { background: light-dark(#0000000d, #ffffff1a) }
  svg { fill: none; stroke: currentColor; stroke-width: 1.6; stroke-linejoin: round }
</style>
<a href="${asText(url)}" target="_blank"><svg width="40" height="40" viewBox="0 0 24 24" aria-hidden="true"><path d="M14 2.5H6a1.5 1.5 0 0 0-1.5 1.5v16A1.5 1.5 0 0 0 6 21.5h12a1.5 1.5 0 0 0 1.5-1.5V8ZM14 2.5V8h5.5M8.5 13h7M8.5 17h5"/></svg>${asText(name)}</a>`
  const responseHeaders = [{ name: 'Content-Type', value: 'text/html; charset=utf-8' }]
  return { responseCode: 200, responseHeaders, body: Buffer.from(page).toString('base64') }
}

function asText(text: string): string {
  return text.replace(/[&<>"]/g, (letter) => `&#${letter.charCodeAt(0)};`)
}
