// It gives what is copied.
import '../../../design/markdown/marked_text.ts'
import type { MenuEntry } from '../../../design/menus/menu_entry.ts'
import { isAskedByFinger } from '../../../design/press/by_finger.ts'
import { isTextEditedIn } from '../../../design/press/pointer_target.ts'
import { store } from '../../../platform/store.ts'
import { presentationProvider } from '../../reader/presentation/presentation.ts'
import { findTab } from '../../tabs/open_tabs.ts'
import { activeTabIdProvider } from '../../workspace/workspace.ts'
import { copyEntry, copyText, entriesFor, showMenuAt } from './context_menu.ts'
import { pageEntries } from './page_entries.ts'
import { searchEntry } from './search_entry.ts'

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
  if (entries.length > 0) showMenuAt(event, entries)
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
