import { cutText, longest } from '../../../protocol/page_lengths.ts'
import { report } from '../world.ts'

export function reportNavigation({ destination, downloadRequest }: NavigateEvent): void {
  if (destination.sameDocument) return
  const { isActive: hasGesture } = navigator.userActivation
  report('navigating', { url: destination.url, hasGesture, downloadName: downloadRequest })
}

export function reportFullscreen(): void {
  report('fullscreen', document.fullscreenElement !== null)
}

/** A page may change its title without end, and every change that is told costs the window work. */
const pauseMs = 200
/** These don't wait: timers stand still in a page without scripts of its own. */
let promptChanges = 20
let isPausing = false
let toldTitle = ''
let toldIcon: string | undefined

export function followHead(): void {
  if (window !== top) return
  const headChanges = new MutationObserver(reportHead)
  const rootChanges = new MutationObserver(follow)
  // There is no head yet, and `document.open()` replaces it.
  function follow(): void {
    const { documentElement: root, head } = document
    rootChanges.observe(document, { childList: true })
    // Looking below the root would make a record of every element that arrives. Only a drawing has its title anywhere.
    if (root) rootChanges.observe(root, { childList: true, subtree: !(root instanceof HTMLHtmlElement) })
    if (head) {
      const changes = { childList: true, subtree: true, characterData: true, attributeFilter: ['href'] }
      headChanges.observe(head, changes)
    }
    reportHead()
  }
  // A title counts also where it stands in the body.
  document.addEventListener('DOMContentLoaded', reportHead)
  // In a window that a page has opened, the document may be there before us.
  follow()
}

function reportHead(): void {
  const title = cutText(document.title, longest.title)
  const icon = iconAddress() ?? toldIcon
  if (isPausing || (title === toldTitle && icon === toldIcon)) return
  if (title !== toldTitle) report('title', title)
  if (icon && icon !== toldIcon) report('icon', icon)
  toldTitle = title
  toldIcon = icon
  if (--promptChanges > 0) return
  isPausing = true
  setTimeout(() => {
    isPausing = false
    reportHead()
  }, pauseMs)
}

/** Of several the last one counts; without any there is the usual place. Nobody knows before the head is complete. */
function iconAddress(): string | undefined {
  const { body, head } = document
  if (!body || !head) return undefined
  const links = head.querySelectorAll<HTMLLinkElement>('link[rel~="icon" i][href]')
  const usual = location.protocol.startsWith('http') ? new URL('/favicon.ico', location.href).href : undefined
  return [...links].at(-1)?.href || usual
}
