import type { PressedPlace, WantedMenu } from '../../../protocol/page_reports.ts'
import { keptMenuEvent } from '../../../protocol/page_world.ts'
import { report, world } from '../world.ts'
import { isTextField } from './form_fields.ts'

/** For selected text the engine's menu is as good as ours, unless an extension has something for it. */
let hasEntriesForText = false
world.answer('entriesForText', (has) => {
  hasEntriesForText = has === true
})

let wasMarked = false
/** Held on a word, a finger marks it; held once more, it wants something for it, and the engine has no menu then. */
export function noteMarkedBefore(): void {
  wasMarked = getSelection()?.isCollapsed === false
}

/** Pages with menus of their own keep them. */
export function reportContextMenu(event: MouseEvent): void {
  if (event.defaultPrevented) return
  const menu = menuFor(event)
  if (menu || isFingerAtRest(event)) event.preventDefault()
  if (menu) reportWanted(menu, event)
}

function reportWanted(place: PressedPlace, event: MouseEvent): void {
  const { button, screenX, screenY } = event
  report('contextMenu', { place, isByKey: button === -1, screenX, screenY, seenAt: seenPlaceOf(event) })
}

/** A page that is laid out for a phone takes itself for the whole screen when the menu is asked for by key. */
function seenPlaceOf({ clientX: x, clientY: y }: MouseEvent): WantedMenu['seenAt'] {
  let shown: Window = window
  for (; shown.frameElement; shown = shown.parent) {
    const { left, top } = shown.frameElement.getBoundingClientRect()
    x += left + shown.frameElement.clientLeft
    y += top + shown.frameElement.clientTop
  }
  if (shown !== top) return undefined
  const { width, height, offsetLeft, offsetTop } = shown.visualViewport as VisualViewport
  return { x: (x - offsetLeft) / width, y: (y - offsetTop) / height }
}

/** It has met no word and nothing else that has a menu. The engine would still offer to inspect the page. */
function isFingerAtRest(event: MouseEvent): boolean {
  return isByFinger(event) && selectedText() === '' && !hasMenuOfEngine(event.composedPath()[0])
}

/**
 * Whoever holds a finger on a link or a picture wants its menu. The engine would begin to drag it, as with a mouse, and a page
 * view gets no menu any more then. What a page itself makes draggable still is.
 */
export function preferMenuToDrag(event: DragEvent): void {
  const { sourceCapabilities } = event as DragEvent & {
    readonly sourceCapabilities?: { readonly firesTouchEvents: boolean } | null
  }
  const isMadeDraggable = event
    .composedPath()
    .some((target) => target instanceof Element && target.getAttribute('draggable') === 'true')
  if (sourceCapabilities?.firesTouchEvents && !isMadeDraggable) event.preventDefault()
}

/** None where the engine's own is as good. */
function menuFor(event: MouseEvent): PressedPlace | undefined {
  const path = event.composedPath()
  const link = path.find((target) => target instanceof HTMLAnchorElement || target instanceof HTMLAreaElement)
  const selected = selectedText()
  if (link?.href) {
    const picture = path[0] instanceof HTMLImageElement ? path[0].currentSrc : undefined
    const isMarked = selected && getSelection()?.containsNode(link, true)
    return {
      type: picture === undefined ? 'SRC_ANCHOR_TYPE' : 'SRC_IMAGE_ANCHOR_TYPE',
      extra: link.href,
      ...(picture && { picture }),
      ...(isMarked && { selected }),
    }
  }
  const isWanted = isByFinger(event) ? selected && wasMarked : !selected || hasEntriesForText
  return isWanted && !hasMenuOfEngine(path[0])
    ? { type: 'UNKNOWN_TYPE', extra: undefined, ...(selected && { selected }) }
    : undefined
}

/** The engine still tells what is selected in a field that has lost the keyboard, though nobody sees it then. */
export function selectedText(): string {
  const selection = getSelection()
  const first = selection?.anchorNode?.childNodes[selection.anchorOffset]
  const isHidden = first instanceof Element && isTextField(first) && first !== document.activeElement
  return isHidden ? '' : String(selection ?? '')
}

function isByFinger(event: MouseEvent): boolean {
  return (event as PointerEvent).pointerType === 'touch'
}

/** Extensions that free this menu keep its event from the whole page, and so from us. */
let isKeptFromPage = false
let onItsWay: MouseEvent | undefined
addEventListener(keptMenuEvent, () => {
  if (onItsWay) reportContextMenu(onItsWay)
})

/** Before everybody else. What a script of the page itself keeps the first time is known only afterwards. */
export function noteContextMenu(event: MouseEvent): void {
  if (isKeptFromPage) {
    reportContextMenu(event)
    return
  }
  onItsWay = event
  const menu = menuFor(event)
  const root = document.documentElement
  let hasCome = false
  const come = () => {
    hasCome = true
  }
  root.addEventListener('contextmenu', come, { capture: true, once: true })
  setTimeout(() => {
    onItsWay = undefined
    root.removeEventListener('contextmenu', come, { capture: true })
    if (hasCome || event.defaultPrevented) return
    isKeptFromPage = true
    // Elsewhere the engine has just shown its own.
    if (menu?.type === 'UNKNOWN_TYPE' && !menu.selected) reportWanted(menu, event)
  })
}

const typedTypes = new Set(['text', 'search', 'email', 'url', 'tel', 'number', 'password', 'textarea'])

/** For what is typed into, pictures and films the engine has all that is needed; for the rest of a page, nothing. */
function hasMenuOfEngine(target: EventTarget | undefined): boolean {
  if (!(target instanceof HTMLElement)) return false
  const isTypedInto = isTextField(target) ? typedTypes.has(target.type) : target.isContentEditable
  return isTypedInto || target.matches('img, input[type=image], canvas, video, audio, embed, object')
}
