import type { BookmarkNode } from '../../../../protocol/bookmarks.ts'

/** For tests: a folder where its name begins with an f, else a bookmark. */
export function testTile(id: string): BookmarkNode {
  const isFolder = id.startsWith('f')
  return {
    id,
    kind: isFolder ? 'folder' : 'bookmark',
    parentId: undefined,
    title: id,
    url: isFolder ? undefined : `https://${id}.example/`,
    positionKey: id,
    createdAt: 0,
    updatedAt: 0,
  }
}
