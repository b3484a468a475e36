import { Eraser, Highlighter } from 'lucide-react'
import type { MenuEntry } from '../../../design/menus/menu_entry.ts'
import { pair } from '../../../l10n/l10n.ts'
import type { PdfView } from './pdf_view.ts'

/** For a press on the document: to highlight what is selected, and to take highlights away. */
export function markEntries({ marks }: PdfView, press: MouseEvent): readonly MenuEntry[] {
  if (!marks.holds(press.target)) return []
  const found = marks.at(press)
  const add = {
    id: 'browser-document-highlight',
    title: pair('突出显示', 'Highlight'),
    icon: Highlighter,
    onSelected: () => marks.add(),
  }
  const remove = {
    id: 'browser-document-remove-highlight',
    title: pair('移除突出显示', 'Remove Highlight'),
    icon: Eraser,
    onSelected: () => marks.remove(found),
  }
  return [...(marks.obstacle ? [] : [add]), ...(found.length > 0 ? [remove] : [])]
}
