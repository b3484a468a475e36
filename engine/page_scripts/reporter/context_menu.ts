import { report, world } from '../world.ts'
import { isTextField } from './form_fields.ts'

/** For selected text the engine's menu is as good as ours, unless an extension has something for it. */
let hasEntriesForText = false
world.answer('entriesForText', (has) => {
  hasEntriesForText = has === true
})

/** Pages with menus of their own keep them. */
export function reportContextMenu(event: MouseEvent): void {
  if (event.defaultPrevented) return
  const path = event.composedPath()
  const link = path.find((target) => target instanceof HTMLAnchorElement || target instanceof HTMLAreaElement)
  const selected = getSelection()?.toString()
  if (link?.href) {
    event.preventDefault()
    const picture = path[0] instanceof HTMLImageElement ? path[0].currentSrc : undefined
    const isMarked = selected && getSelection()?.containsNode(link, true)
    report('contextMenu', {
      type: picture === undefined ? 'SRC_ANCHOR_TYPE' : 'SRC_IMAGE_ANCHOR_TYPE',
      extra: link.href,
      ...(picture && { picture }),
      ...(isMarked && { selected }),
    })
  } else if (
    (!selected || hasEntriesForText) &&
    !hasMenuOfEngine(path[0]) &&
    (event as PointerEvent).pointerType !== 'touch'
  ) {
    event.preventDefault()
    report('contextMenu', { type: 'UNKNOWN_TYPE', extra: undefined, ...(selected && { selected }) })
  }
}

/** For fields, pictures and films the engine has all that is needed; for the rest of a page, nothing. */
function hasMenuOfEngine(target: EventTarget | undefined): boolean {
  if (!(target instanceof Element)) return false
  const isField = isTextField(target) || (target instanceof HTMLElement && target.isContentEditable)
  return isField || target.matches('img, canvas, video, audio, embed, object')
}
