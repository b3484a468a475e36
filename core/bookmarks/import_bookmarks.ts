import type { ImportedBookmark } from '../../protocol/bookmarks.ts'
import type { WritableDb } from '../runtime/database.ts'
import { insertNode, type ParentId } from './bookmark_tree.ts'

/** Whoever imports the same file once more finds nothing twice. Answers how many pages are new. */
export function importBookmarks(db: WritableDb, imported: readonly ImportedBookmark[]): number {
  const folders: ParentId[] = []
  let added = 0
  for (const [place, { title, url, folder }] of imported.entries()) {
    const parentId = folder === undefined ? null : (folders[folder] ?? null)
    if (url === undefined) folders[place] = folderCalled(db, title, parentId)
    else if (!db.get('SELECT 1 FROM bookmark_node WHERE url = ?', url)) {
      insertNode(db, { title, url, parentId })
      added++
    }
  }
  return added
}

function folderCalled(db: WritableDb, title: string, parentId: ParentId): ParentId {
  const known = db.get<{ id: string }>(
    'SELECT id FROM bookmark_node WHERE url IS NULL AND title = ? AND parent_id IS ?',
    title,
    parentId,
  )
  return known?.id ?? insertNode(db, { title, parentId }).id
}
