import * as calls from '../../protocol/bookmarks.ts'
import { type AnyOperation, type ArgumentsOf, Handle, type ResultOf } from '../../protocol/wire/wire.ts'
import type { Core } from '../runtime/core.ts'
import type { WritableDb } from '../runtime/database.ts'
import * as tree from './bookmark_tree.ts'
import { importBookmarks } from './import_bookmarks.ts'

/** The saved pages. Every operation is one transaction. */
export function answerBookmarks(core: Core): void {
  const answer = <O extends AnyOperation>(
    operation: O,
    handle: (db: WritableDb, args: ArgumentsOf<O>) => ResultOf<O>,
  ) => core.answer(operation, (args) => core.db().transaction(() => handle(core.db(), args)))

  core.answer(calls.createBrowserBookmarks, () => Handle.standing('BrowserBookmarks'))
  answer(calls.getAllBookmarks, (db) => tree.readBookmarks(db))
  answer(calls.getBookmarkTree, (db) => tree.readTree(db))
  answer(calls.getBookmarkChildren, (db, { parentId }) => tree.readChildren(db, tree.parentIdOf(parentId)))
  answer(calls.getBookmarkChanges, (db, { since }) => tree.readChanges(db, since))

  answer(calls.addBookmark, (db, { url, title }) => tree.addBookmark(db, url, title))
  answer(calls.createBookmarkFolder, (db, { title, parentId }) =>
    tree.insertNode(db, { title, parentId: tree.parentIdOf(parentId) }),
  )
  answer(calls.insertBookmarkNode, (db, { title, url, parentId, index }) =>
    tree.insertNode(db, { title, url, parentId: tree.parentIdOf(parentId), index }),
  )
  answer(calls.removeBookmark, (db, { nodeId }) => {
    tree.removeNode(db, nodeId)
    core.sites.forgetSoon()
  })
  answer(calls.renameBookmarkNode, (db, { nodeId, title }) => void tree.updateNode(db, nodeId, { title }))
  answer(calls.updateBookmarkNode, (db, { nodeId, title, url }) =>
    tree.updateNode(db, nodeId, { title, url }),
  )
  answer(calls.moveBookmarkNode, (db, { nodeId, parentId, positionKey }) =>
    tree.moveNode(db, nodeId, tree.parentIdOf(parentId), positionKey),
  )
  answer(calls.placeBookmarkNode, (db, { nodeId, parentId, index }) =>
    tree.placeNode(db, nodeId, {
      parentId: parentId === undefined ? undefined : tree.parentIdOf(parentId),
      index,
    }),
  )
  answer(calls.importBookmarks, (db, { imported }) => importBookmarks(db, imported))
  answer(calls.groupBookmarks, (db, grouping) => tree.groupNodes(db, grouping))
}
