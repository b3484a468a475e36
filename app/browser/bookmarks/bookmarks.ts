/**
 * Saved pages and their folders. Screens read `browserBookmarkProvider`, a tree that is always whole, and ask it with
 * the functions of `bookmark_tree.ts`:
 *
 *     const tree = useAtomValue(browserBookmarkProvider)
 *     const favourites = childrenOf(tree, folderId)
 *
 * Whoever wants something changed calls a command: `moveNode`, `placeNode`, `groupBookmarks` and so on. None of them
 * throws. A command answers what the core did, however many follow it at once, and by then the tree shows it.
 */
export type { BookmarkNode, BookmarkRecord } from '../../../protocol/bookmarks.ts'
export * from './bookmark_store.ts'
export * from './bookmark_tree.ts'
