import { BookmarkCheck, CircleAlert } from 'lucide-react'
import { showBrowserToast } from '../../design/overlays/toasts.ts'
import { pair } from '../../l10n/l10n.ts'
import { chooseFile } from '../../platform/choose_file.ts'
import { importBookmarks } from './bookmarks.ts'
import { readExportedBookmarks } from './exported_bookmarks.ts'
import { sayBookmarkFailure } from './node_actions.tsx'

/** Asks for the file that another browser has written. */
export async function importBookmarkFile(): Promise<void> {
  const file = await chooseFile('.html,.htm,text/html')
  if (!file) return
  const found = readExportedBookmarks(await file.text())
  if (found.length === 0) {
    showBrowserToast(CircleAlert, pair('此文件中没有书签。', 'There are no bookmarks in this file.'))
    return
  }
  const result = await sayBookmarkFailure(importBookmarks(found))
  if (result.outcome !== 'success') return
  const count = result.value
  const added = count === 1 ? '1 bookmark' : `${count} bookmarks`
  showBrowserToast(BookmarkCheck, pair(`已导入 ${count} 个书签。`, `Imported ${added}.`))
}
