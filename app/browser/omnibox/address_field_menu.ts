import { Clipboard, ClipboardPaste, Copy, Scissors, TextSelect } from 'lucide-react'
import type { MenuEntry } from '../../design/menus/menu_entry.ts'
import { showGlassContextMenu } from '../../design/menus/show_glass_context_menu.ts'
import { isAskedByFinger } from '../../design/press/by_finger.ts'
import { currentTranslations, pair } from '../../l10n/l10n.ts'
import { pasteAndGo } from './clipboard_actions.ts'
import type { OmniboxEditController } from './omnibox_edit_controller.ts'

/** For a right click into the text. The engine's own menu would offer to inspect our window. */
export function openAddressFieldMenu(event: MouseEvent, editor: OmniboxEditController): void {
  const { clientX, clientY } = event
  const field = event.target as HTMLInputElement
  // A word that a finger has just marked gets the engine's handles with a small menu, which only edits. Without a button
  // it was marked by this press; held on what is marked, a finger has one.
  if (isAskedByFinger() && event.button < 0 && hasSelection(field)) return
  event.preventDefault()
  const entries = entriesFor(field, editor)
  showGlassContextMenu({ anchor: new DOMRect(clientX, clientY), pressX: clientX, entries })
}

/** The field has the keyboard again when one of them is chosen. */
function entriesFor(field: HTMLInputElement, editor: OmniboxEditController): readonly MenuEntry[] {
  const { addressBar } = currentTranslations().browser
  return [
    {
      id: 'address-field-cut',
      title: pair('剪切', 'Cut'),
      icon: Scissors,
      enabled: hasSelection(field),
      onSelected: () => document.execCommand('cut'),
    },
    {
      id: 'address-field-copy',
      title: addressBar.copy,
      icon: Copy,
      enabled: hasSelection(field),
      onSelected: () => document.execCommand('copy'),
    },
    {
      id: 'address-field-paste',
      title: pair('粘贴', 'Paste'),
      icon: Clipboard,
      onSelected: async () => editor.paste(await navigator.clipboard.readText()),
    },
    {
      id: 'address-field-paste-and-go',
      title: addressBar.pasteAndGo,
      icon: ClipboardPaste,
      onSelected: () => pasteAndGo(editor),
    },
    {
      id: 'address-field-select-all',
      title: pair('全选', 'Select All'),
      icon: TextSelect,
      enabled: field.value !== '',
      onSelected: () => field.select(),
    },
  ]
}

function hasSelection({ selectionStart, selectionEnd }: HTMLInputElement): boolean {
  return selectionStart !== selectionEnd
}
