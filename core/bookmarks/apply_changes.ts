import type { BookmarkNode } from '../../protocol/bookmarks.ts'
import type { ReadableDb, WritableDb } from '../runtime/database.ts'
import {
  findNode,
  insertNode,
  moveNode,
  type ParentId,
  parentIdOf,
  readTree,
  removeNode,
  updateNode,
} from './bookmark_tree.ts'

/** `folder`: an id, or the title of a folder that an earlier change has made. */
export type BookmarkChange =
  | { readonly do: 'add'; readonly title: string; readonly url: string; readonly folder?: string | undefined }
  | { readonly do: 'createFolder'; readonly title: string; readonly folder?: string | undefined }
  | { readonly do: 'rename'; readonly id: string; readonly title: string }
  | { readonly do: 'move'; readonly id: string; readonly folder?: string | undefined }
  | { readonly do: 'remove'; readonly id: string }

export interface AppliedChange {
  readonly change: BookmarkChange
  readonly before: BookmarkNode | undefined
  /** None when it has gone. */
  readonly after: BookmarkNode | undefined
  /** Titles of the folders, empty for the top. */
  readonly from: string
  readonly to: string
}

/** All of them or, when one can't be done, none. */
export function applyBookmarkChanges(db: WritableDb, changes: readonly BookmarkChange[]): AppliedChange[] {
  const made = new Map<string, string>()
  const folderOf = (folder: string | undefined) => parentIdOf(made.get(folder ?? '') ?? folder)
  return db.transaction(() =>
    changes.map((change) => {
      const before = 'id' in change ? findNode(db, change.id) : undefined
      const id = apply(db, change, folderOf)
      if (change.do === 'createFolder') made.set(change.title, id)
      const after = findNode(db, id)
      return { change, before, after, from: titleOfParent(db, before), to: titleOfParent(db, after) }
    }),
  )
}

function apply(
  db: WritableDb,
  change: BookmarkChange,
  folderOf: (folder: string | undefined) => ParentId,
): string {
  switch (change.do) {
    case 'add': {
      const { title, url, folder } = change
      if (!/^https?:$/.test(URL.parse(url)?.protocol ?? '')) throw new Error(`${url} is no address of a page`)
      if (db.get('SELECT 1 FROM bookmark_node WHERE url = ?', url)) throw new Error(`${url} is saved already`)
      return insertNode(db, { title, url, parentId: folderOf(folder) }).id
    }
    case 'createFolder':
      return insertNode(db, { title: change.title, parentId: folderOf(change.folder) }).id
    case 'rename':
      updateNode(db, change.id, { title: change.title })
      return change.id
    case 'move':
      moveNode(db, change.id, folderOf(change.folder))
      return change.id
    case 'remove':
      removeNode(db, change.id)
      return change.id
  }
}

/** What goes when these go: also all that lies in them. */
export function bookmarksUnder(db: ReadableDb, ids: readonly string[]): BookmarkNode[] {
  const tree = readTree(db)
  const children = Map.groupBy(tree, ({ parentId }) => parentId)
  const under = (node: BookmarkNode): BookmarkNode[] => [
    node,
    ...(children.get(node.id) ?? []).flatMap(under),
  ]
  return [...new Set(tree.filter(({ id }) => ids.includes(id)).flatMap(under))]
}

function titleOfParent(db: ReadableDb, node: BookmarkNode | undefined): string {
  return (node?.parentId !== undefined && findNode(db, node.parentId)?.title) || ''
}
