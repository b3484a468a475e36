/** The engine makes a page of them itself, as wide as for desktops: on a phone nobody could read that. */
const isPlainText = /^text\/(?!html)|^application\/(.+\+)?(json|javascript|xml)$/

export function fitPlainText(): void {
  if (window !== top || !isPlainText.test(document.contentType)) return
  if (document instanceof XMLDocument) {
    // Others have a look of their own.
    const isTree = () => document.getElementById('webkit-xml-viewer-source-xml') !== null
    document.addEventListener('DOMContentLoaded', () => isTree() && addViewport())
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
