/** The engine makes a page of them itself, as wide as for desktops: on a phone nobody could read that. */
const isPlainText = /^text\/(?!html)|^application\/(.+\+)?(json|javascript|xml)$/

/** Once it is there. Other XML has a look of its own. */
export function isShownAsText(): boolean {
  if (!isPlainText.test(document.contentType)) return false
  return (
    !(document instanceof XMLDocument) || document.getElementById('webkit-xml-viewer-source-xml') !== null
  )
}

export function fitPlainText(): void {
  if (window !== top || !isPlainText.test(document.contentType)) return
  if (document instanceof XMLDocument) {
    document.addEventListener('DOMContentLoaded', () => isShownAsText() && addViewport())
    return
  }
  new MutationObserver((_, observer) => {
    if (!document.head) return
    observer.disconnect()
    addViewport()
  }).observe(document, { childList: true, subtree: true })
}

function addViewport(): void {
  const viewport = document.createElementNS('http://www.w3.org/1999/xhtml', 'meta') as HTMLMetaElement
  viewport.name = 'viewport'
  viewport.content = 'width=device-width, initial-scale=1'
  const place = document.head ?? document.documentElement
  place.append(viewport)
}
