import { ClipboardCopy } from 'lucide-react'
import { setInteractionModality } from 'react-aria/useFocusVisible'
import type { PressedPlace, WantedMenu } from '../../../../protocol/page_reports.ts'
import type { MenuEntry } from '../../../design/menus/menu_entry.ts'
import { showGlassContextMenu } from '../../../design/menus/show_glass_context_menu.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { FeatureDoor } from '../../../platform/feature_door.ts'
import type { PagePlace } from '../../../webview/page_layer.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { addTabPageService } from '../../tabs/page_services.ts'
import { linkEntries } from './link_entries.ts'
import { pageEntries } from './page_entries.ts'
import { offerSearchInEngineMenu, searchEntry } from './search_entry.ts'

/** What features offer for a place in a page, below what the browser does. */
export const contextMenuParts = new FeatureDoor<
  'downloads' | 'extensions',
  (tab: BrowserTabRuntime, place: PressedPlace) => readonly MenuEntry[]
>(['downloads', 'extensions'])

/** A right click in a page opens our menu where the engine's has nothing to offer, and a long press on a link does. */
addTabPageService((tab) => ({
  onPageCommitVisible: (page) => offerSearchInEngineMenu(tab, page),
  onCreateContextMenu: (page, menu) => {
    if (!page.isShown || !tab.shownAt) return
    // The window knows only what was pressed in itself. After a key the first entry is marked.
    setInteractionModality(menu.isByKey ? 'keyboard' : 'pointer')
    const isOver = showMenuAt(placeInWindow(menu, tab.shownAt, page.drawnScale), entriesFor(tab, menu.place))
    menusOverPages++
    void isOver.then(() => menusOverPages--)
  },
}))

const dividers = {
  downloads: { id: 'browser-link-download-divider', kind: 'divider' },
  extensions: { id: 'browser-link-extension-divider', kind: 'divider' },
} as const

export function entriesFor(
  tab: BrowserTabRuntime,
  place: PressedPlace,
  copy: (text: string) => void = copyText,
): readonly MenuEntry[] {
  const added = contextMenuParts.entries().flatMap(([name, part]) => {
    const entries = part(tab, place)
    return entries.length > 0 ? [dividers[name], ...entries] : []
  })
  return [...ownEntries(tab, place, copy), ...added]
}

function ownEntries(
  tab: BrowserTabRuntime,
  { extra: url, selected }: PressedPlace,
  copy: (text: string) => void,
): readonly MenuEntry[] {
  const entries = selected ? [copyEntry(selected, copy), searchEntry(tab, selected)] : []
  if (url === undefined) return selected ? entries : pageEntries(tab)
  return [...entries, ...linkEntries(tab, url)]
}

export const copyText = (text: string) => void navigator.clipboard.writeText(text)

export function copyEntry(text: string, copy: (text: string) => void): MenuEntry {
  return {
    id: 'browser-text-context-copy',
    title: currentTranslations().browser.addressBar.copy,
    icon: ClipboardCopy,
    onSelected: () => copy(text),
  }
}

export function showMenuAt(
  { x, y }: { readonly x: number; readonly y: number },
  entries: readonly MenuEntry[],
): Promise<void> {
  return showGlassContextMenu({ anchor: new DOMRect(x, y), pressX: x, entries }).result
}

function placeInWindow(menu: WantedMenu, { left, top, width, height }: PagePlace, drawnScale: number) {
  if (menu.seenAt) return { x: left + menu.seenAt.x * width, y: top + menu.seenAt.y * height }
  return {
    x: left + (menu.screenX - screenX - contentPlace.x - left) * drawnScale,
    y: top + (menu.screenY - screenY - contentPlace.y - top) * drawnScale,
  }
}

const borderWidth = (outerWidth - innerWidth) / 2
/** Where in the window its content begins. Pages and frames know only the screen in common, and it learns as it goes. */
let contentPlace = { x: borderWidth, y: outerHeight - innerHeight - borderWidth }
let mouse = { x: -1, y: -1 }
addEventListener(
  'pointermove',
  ({ screenX, screenY, clientX, clientY }) => {
    contentPlace = { x: screenX - clientX - window.screenX, y: screenY - clientY - window.screenY }
    mouse = { x: clientX, y: clientY }
  },
  { capture: true, passive: true },
)

let menusOverPages = 0
// To the window the mouse is still where it came to the page. An entry that comes to lie there would be marked, and Enter
// would choose it.
for (const crossing of ['pointerover', 'pointerout'] as const)
  addEventListener(
    crossing,
    (event) => {
      const isAtRest = event.clientX === mouse.x && event.clientY === mouse.y
      if (menusOverPages > 0 && isAtRest) event.stopImmediatePropagation()
    },
    { capture: true },
  )
