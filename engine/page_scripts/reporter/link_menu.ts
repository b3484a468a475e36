import { report } from '../world.ts'

/** Pages with menus of their own keep them. */
export function reportLinkMenu(event: MouseEvent): void {
  const path = event.composedPath()
  const link = path.find((target) => target instanceof HTMLAnchorElement || target instanceof HTMLAreaElement)
  if (event.defaultPrevented || !link?.href) return
  event.preventDefault()
  const isImage = path[0] instanceof HTMLImageElement
  report('linkMenu', { type: isImage ? 'SRC_IMAGE_ANCHOR_TYPE' : 'SRC_ANCHOR_TYPE', extra: link.href })
}
