import { report } from '../world.ts'

export function reportNavigation({ destination, downloadRequest }: NavigateEvent): void {
  if (destination.sameDocument) return
  const { isActive: hasGesture } = navigator.userActivation
  report('navigating', { url: destination.url, hasGesture, downloadName: downloadRequest })
}

export function reportFullscreen(): void {
  report('fullscreen', document.fullscreenElement !== null)
}

let toldTitle = ''

export function followTitle(): void {
  if (window !== top) return
  // There is no head yet. Once the body follows, only changes within the head matter.
  const parsing = new MutationObserver(() => {
    reportTitle()
    if (!document.body) return
    parsing.disconnect()
    const head = { childList: true, subtree: true, characterData: true }
    new MutationObserver(reportTitle).observe(document.head, head)
  })
  parsing.observe(document, { childList: true, subtree: true })
}

function reportTitle(): void {
  if (document.title === toldTitle) return
  toldTitle = document.title
  report('title', toldTitle)
}
