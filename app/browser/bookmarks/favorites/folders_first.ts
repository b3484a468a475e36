import type { BookmarkNode } from '../../../../protocol/bookmarks.ts'
import { type BookmarkTreeSnapshot, childrenOf } from '../bookmark_tree.ts'

const known = new WeakMap<readonly BookmarkNode[], readonly BookmarkNode[]>()

/** What a folder shows on the start page, of which there may be many. */
export function foldersFirst(
  tree: BookmarkTreeSnapshot,
  folderId: string | undefined,
): readonly BookmarkNode[] {
  return known.getOrInsertComputed(childrenOf(tree, folderId), (children) => {
    const isFolder = ({ kind }: BookmarkNode) => kind === 'folder'
    return [...children.filter(isFolder), ...children.filter((node) => !isFolder(node) && node.url)]
  })
}
