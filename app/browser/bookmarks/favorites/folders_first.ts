import type { BookmarkNode } from '../../../../protocol/bookmarks.ts'
import { type BookmarkTreeSnapshot, childrenOf } from '../bookmark_tree.ts'

/** What a folder shows on the start page. */
export function foldersFirst(
  tree: BookmarkTreeSnapshot,
  folderId: string | undefined,
): readonly BookmarkNode[] {
  const children = childrenOf(tree, folderId)
  const isFolder = ({ kind }: BookmarkNode) => kind === 'folder'
  return [...children.filter(isFolder), ...children.filter((node) => !isFolder(node) && node.url)]
}
