import { ClipboardCopy } from 'lucide-react'
import { setInteractionModality } from 'react-aria/useFocusVisible'
import type { PointerReport, PressedPlace } from '../../../../protocol/page_reports.ts'
import type { MenuEntry } from '../../../design/menus/menu_entry.ts'
import { showGlassContextMenu } from '../../../design/menus/show_glass_context_menu.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { FeatureDoor } from '../../../platform/feature_door.ts'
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
addTabPageService((tab) => {
  let pressedAt = { x: innerWidth / 2, y: innerHeight / 2 }
  return {
    onWebViewCreated: (page) => {
      page.onPageMessage('pointer', (value) => {
        const { phase, screenX, screenY } = value as PointerReport
        if (phase !== 'down') return
        const { left = 0, top = 0 } = tab.shownAt ?? {}
        pressedAt = {
          x: left + (screenX - contentOrigin.x - left) * page.drawnScale,
          y: top + (screenY - contentOrigin.y - top) * page.drawnScale,
        }
      })
    },
    onPageCommitVisible: (page) => offerSearchInEngineMenu(tab, page),
    onCreateContextMenu: (page, place) => {
      if (!page.isShown) return
      // The window knows only what was pressed in itself, and after a key the first entry would be marked.
      setInteractionModality('pointer')
      const isOver = showMenuAt(pressedAt, entriesFor(tab, place))
      menusOverPages++
      void isOver.then(() => menusOverPages--)
    },
  }
})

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

const borderWidth = (outerWidth - innerWidth) / 2
/** Where the window's content begins. Pages and frames know only the screen in common, and it learns as it goes. */
let contentOrigin = { x: screenX + borderWidth, y: screenY + outerHeight - innerHeight - borderWidth }
let mouse = { x: -1, y: -1 }
addEventListener(
  'pointermove',
  ({ screenX, screenY, clientX, clientY }) => {
    contentOrigin = { x: screenX - clientX, y: screenY - clientY }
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
