import { BookmarkError } from './errors.ts'
import {
  bool,
  enumeration,
  handle,
  int64,
  list,
  newHandle,
  operation,
  optional,
  record,
  text,
  uint32,
  type ValueOf,
} from './wire/wire.ts'

export const BookmarkNodeKind = enumeration('BookmarkNodeKind', ['bookmark', 'folder'])

/** A saved page as the flat list has it. */
export const BookmarkRecord = record('BookmarkRecord', { id: text, title: text, url: text, createdAt: int64 })
export type BookmarkRecord = ValueOf<typeof BookmarkRecord>

export const BookmarkNode = record('BookmarkNode', {
  id: text,
  kind: BookmarkNodeKind,
  /** None at the top. */
  parentId: optional(text),
  title: text,
  url: optional(text),
  /** Its place among its siblings. Handed back, it leads there again. */
  positionKey: text,
  createdAt: int64,
  updatedAt: int64,
})
export type BookmarkNode = ValueOf<typeof BookmarkNode>

/** What has changed since a revision. Without `isLast` there is more, from this answer's revision on. */
export const BookmarkChanges = record('BookmarkChanges', {
  revision: int64,
  isLast: bool,
  /** Nothing of what was known before holds any more. */
  isAnew: bool,
  nodes: list(BookmarkNode),
  removedIds: list(text),
})
export type BookmarkChanges = ValueOf<typeof BookmarkChanges>

const bookmarks = handle('BrowserBookmarks')
const fails = BookmarkError
const nodeId = text
const parentId = optional(text)
/** Among siblings of both kinds, the moved node taken out first. Without one it goes to the end. */
const index = optional(uint32)

export const createBrowserBookmarks = operation(102, 'browserBookmarks.new', {
  gives: newHandle('BrowserBookmarks'),
})
export const getAllBookmarks = operation(95, 'getAllBookmarks', {
  takes: { bookmarks },
  gives: list(BookmarkRecord),
  fails,
})
export const getBookmarkTree = operation(106, 'getBookmarkTree', {
  takes: { bookmarks },
  gives: list(BookmarkNode),
  fails,
})
export const getBookmarkChildren = operation(96, 'getBookmarkChildren', {
  takes: { bookmarks, parentId },
  gives: list(BookmarkNode),
  fails,
})
export const addBookmark = operation(93, 'addBookmark', {
  takes: { bookmarks, url: text, title: text },
  gives: BookmarkRecord,
  fails,
})
/** A folder goes with all it holds. */
export const removeBookmark = operation(104, 'removeBookmark', { takes: { bookmarks, nodeId }, fails })
export const createBookmarkFolder = operation(98, 'createBookmarkFolder', {
  takes: { bookmarks, title: text, parentId },
  gives: BookmarkNode,
  fails,
})
/** Without an address it is a folder. */
export const insertBookmarkNode = operation(100, 'insertBookmarkNode', {
  takes: { bookmarks, title: text, url: optional(text), parentId, index },
  gives: BookmarkNode,
  fails,
})
/** Without a folder it goes to the top. */
export const moveBookmarkNode = operation(101, 'moveBookmarkNode', {
  takes: { bookmarks, nodeId, parentId, positionKey: optional(text) },
  fails,
})
/** Without a folder it stays in its own. */
export const placeBookmarkNode = operation(103, 'placeBookmarkNode', {
  takes: { bookmarks, nodeId, parentId, index },
  gives: BookmarkNode,
  fails,
})
export const renameBookmarkNode = operation(105, 'renameBookmarkNode', {
  takes: { bookmarks, nodeId, title: text },
  fails,
})
export const updateBookmarkNode = operation(107, 'updateBookmarkNode', {
  takes: { bookmarks, nodeId, title: optional(text), url: optional(text) },
  gives: BookmarkNode,
  fails,
})

/** The window reads everything once, in portions, and from then on only what has changed. */
export const getBookmarkChanges = operation(1060, 'getBookmarkChanges', {
  takes: { bookmarks, since: int64 },
  gives: BookmarkChanges,
  fails,
})
/** Two bookmarks side by side become a new folder in the place of the target, all at once. */
export const groupBookmarks = operation(1061, 'groupBookmarks', {
  takes: { bookmarks, draggedId: text, targetId: text, title: text },
  gives: BookmarkNode,
  fails,
})

/** From another browser. Without an address it is a folder. */
export const ImportedBookmark = record('ImportedBookmark', {
  title: text,
  url: optional(text),
  /** Where the folder that holds it stands in the same list, in front of it. None at the top. */
  folder: optional(uint32),
})
export type ImportedBookmark = ValueOf<typeof ImportedBookmark>

/** All or none. What is there already stays as it is. Answers how many pages are new. */
export const importBookmarks = operation(1214, 'importBookmarks', {
  takes: { bookmarks, imported: list(ImportedBookmark) },
  gives: uint32,
  fails,
})
