import { openWebView, type VexlanWebViewController } from '../../webview/page_view.ts'

const keptMs = 30_000
let page: VexlanWebViewController | undefined
let opening: Promise<void> | undefined
let closing: ReturnType<typeof setTimeout> | undefined

/** An empty page without a place, for a while: the engine tells of cookies only where a page has them. */
export function openPageForCookies(): Promise<void> {
  clearTimeout(closing)
  closing = setTimeout(close, keptMs)
  opening ??= new Promise((resolve) => {
    page = openWebView({
      firstUrl: 'about:blank',
      runsInstalledScripts: true,
      onWebViewCreated: () => resolve(),
    })
  })
  return opening
}

function close(): void {
  page?.close()
  page = undefined
  opening = undefined
}
