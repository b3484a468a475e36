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
let toldIcon: string | undefined

export function followHead(): void {
  if (window !== top) return
  const headChanges = new MutationObserver(() => {
    reportTitle()
    reportIcon()
  })
  const rootChanges = new MutationObserver(follow)
  // There is no head yet. Once the body follows, only changes within the head matter, until `document.open()`
  // replaces them all.
  function follow(): void {
    const { body, head } = document
    const isComplete = body !== null && head !== null
    rootChanges.observe(document, { childList: true, subtree: !isComplete })
    reportTitle()
    if (!isComplete) return
    reportIcon()
    headChanges.observe(head, {
      childList: true,
      subtree: true,
      characterData: true,
      attributeFilter: ['href'],
    })
  }
  // In a window that a page has opened, the document may be there before us.
  follow()
}

function reportTitle(): void {
  if (document.title === toldTitle) return
  toldTitle = document.title
  report('title', toldTitle)
}

/** Of several the last one counts; without any there is the usual place. */
function reportIcon(): void {
  const links = document.head.querySelectorAll<HTMLLinkElement>('link[rel~="icon" i][href]')
  const usual = /^https?:/.test(location.protocol) ? new URL('/favicon.ico', location.href).href : undefined
  const icon = [...links].at(-1)?.href ?? usual
  if (!icon || icon === toldIcon) return
  toldIcon = icon
  report('icon', icon)
}
