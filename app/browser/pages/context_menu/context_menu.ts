import { ClipboardCopy } from 'lucide-react'
import { setInteractionModality } from 'react-aria/useFocusVisible'
import type { PersonAct, PointerReport, PressedPlace } from '../../../../protocol/page_reports.ts'
import type { MenuEntry } from '../../../design/menus/menu_entry.ts'
import { showGlassContextMenu } from '../../../design/menus/show_glass_context_menu.ts'
import { isAskedByFinger } from '../../../design/press/by_finger.ts'
import { isTextEditedIn } from '../../../design/press/pointer_target.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { FeatureDoor } from '../../../platform/feature_door.ts'
import { store } from '../../../platform/store.ts'
import { presentationProvider } from '../../reader/presentation/presentation.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { findTab } from '../../tabs/open_tabs.ts'
import { addTabPageService } from '../../tabs/page_services.ts'
import { activeTabIdProvider } from '../../workspace/workspace.ts'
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
  let modality: 'pointer' | 'keyboard' = 'pointer'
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
        modality = 'pointer'
      })
      page.onPageMessage('act', (act) => {
        if ((act as PersonAct) !== 'press') modality = 'keyboard'
      })
    },
    onPageCommitVisible: (page) => offerSearchInEngineMenu(tab, page),
    onCreateContextMenu: (page, place) => {
      if (!page.isShown) return
      // The window knows only what was pressed in itself, and after a key the first entry would be marked.
      setInteractionModality(modality)
      const isOver = show(pressedAt, entriesFor(tab, place))
      menusOverPages++
      void isOver.then(() => menusOverPages--)
    },
  }
})

const dividers = {
  downloads: { id: 'browser-link-download-divider', kind: 'divider' },
  extensions: { id: 'browser-link-extension-divider', kind: 'divider' },
} as const

function entriesFor(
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

const copyText = (text: string) => void navigator.clipboard.writeText(text)

function copyEntry(text: string, copy: (text: string) => void): MenuEntry {
  return {
    id: 'browser-text-context-copy',
    title: currentTranslations().browser.addressBar.copy,
    icon: ClipboardCopy,
    onSelected: () => copy(text),
  }
}

function show(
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

let wasMarked = false
addEventListener(
  'pointerdown',
  () => {
    wasMarked = getSelection()?.isCollapsed === false
  },
  { capture: true },
)

// The engine's own menu would print our toolbars and show their source, in a window with an address field of its own.
addEventListener('contextmenu', (event) => {
  if (event.defaultPrevented || isTextEditedIn(event.target)) return
  event.preventDefault()
  const pressed = event.target as Element
  // A finger marks a word first.
  if (isAskedByFinger() && !(wasMarked && selectedAt(pressed))) return
  const entries = [...ownEntriesFor(pressed), ...documentEntries(event)]
  if (entries.length > 0) show(event, entries)
})

/** On our own screens, a document or an article among them. */
function ownEntriesFor(pressed: Element): readonly MenuEntry[] {
  const selected = selectedAt(pressed)
  const link = pressed.closest<HTMLAnchorElement>('a[href]')
  // A page over the workspace has links too: they lead on from the tab behind it.
  const active = findTab(store.get(activeTabIdProvider) ?? '')
  if (link && active)
    return entriesFor(active, { extra: link.href, type: 'SRC_ANCHOR_TYPE', selected }, copySelected)
  if (selected) return [copyEntry(selected, copySelected), ...(active ? [searchEntry(active, selected)] : [])]
  const tab = findTab(pressed.closest<HTMLElement>('[data-shown-tab]')?.dataset.shownTab ?? '')
  return tab && tab === active ? pageEntries(tab) : []
}

function documentEntries(press: MouseEvent): readonly MenuEntry[] {
  const entries = store.get(presentationProvider).menuAt?.(press) ?? []
  return entries.length > 0 ? [{ id: 'browser-document-divider', kind: 'divider' }, ...entries] : []
}

/** What the address field has selected can't be seen while nobody edits, and is none of the other places' business. */
function selectedAt(pressed: Element): string {
  const selection = getSelection()
  if (!selection?.rangeCount) return ''
  const range = selection.getRangeAt(0)
  return !range.collapsed && range.intersectsNode(pressed) ? copiedTextAt(pressed).trim() : ''
}

/** A document has only a part of its text on the screen. What is selected of all of it, it says to whoever copies. */
function copiedTextAt(pressed: Element): string {
  const clipboardData = new DataTransfer()
  const event = new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true })
  pressed.dispatchEvent(event)
  return clipboardData.getData('text/plain') || String(getSelection())
}

/** As the key does it: a long document may still have to read. */
function copySelected(text: string): void {
  if (!document.execCommand('copy')) copyText(text)
}
