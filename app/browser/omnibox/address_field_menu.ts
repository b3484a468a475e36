import { Clipboard, ClipboardPaste, Copy, Scissors, TextSelect } from 'lucide-react'
import type { MenuEntry } from '../../design/menus/menu_entry.ts'
import { showGlassContextMenu } from '../../design/menus/show_glass_context_menu.ts'
import { currentTranslations, pair } from '../../l10n/l10n.ts'
import { pasteAndGo } from './clipboard_actions.ts'
import type { OmniboxEditController } from './omnibox_edit_controller.ts'

/** For a right click into the text. The engine's own menu would offer to inspect our window. */
export function openAddressFieldMenu(event: MouseEvent, editor: OmniboxEditController): void {
  // Fingers have the engine's handles with a small menu, which only edits.
  if ((event as PointerEvent).pointerType === 'touch') return
  event.preventDefault()
  const { clientX, clientY, target } = event
  const entries = entriesFor(target as HTMLInputElement, editor)
  showGlassContextMenu({ anchor: new DOMRect(clientX, clientY), pressX: clientX, entries })
}

/** The field has the keyboard again when one of them is chosen. */
function entriesFor(field: HTMLInputElement, editor: OmniboxEditController): readonly MenuEntry[] {
  const { addressBar } = currentTranslations().browser
  const hasSelection = field.selectionStart !== field.selectionEnd
  return [
    {
      id: 'address-field-cut',
      title: pair('剪切', 'Cut'),
      icon: Scissors,
      enabled: hasSelection,
      onSelected: () => document.execCommand('cut'),
    },
    {
      id: 'address-field-copy',
      title: addressBar.copy,
      icon: Copy,
      enabled: hasSelection,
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
