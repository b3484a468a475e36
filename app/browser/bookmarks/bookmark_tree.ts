import type { BookmarkNode, BookmarkRecord } from '../../../protocol/bookmarks.ts'
import { findByWords } from '../../../protocol/find_by_words.ts'

/** All bookmarks and folders at one moment, in the order of the tree. */
export interface BookmarkTreeSnapshot {
  /** While it is `loading` some may be missing; `failed` means that nothing could be read at all. */
  readonly phase: 'loading' | 'loaded' | 'failed'
  readonly nodes: readonly BookmarkNode[]
  /** The saved pages among them. */
  readonly bookmarks: readonly BookmarkRecord[]
  readonly nodesById: ReadonlyMap<string, BookmarkNode>
  /** By the id of their folder; those at the top stand under `rootFolderId`. */
  readonly childrenByParent: ReadonlyMap<string, readonly BookmarkNode[]>
}

const rootFolderId = 'root'

export function bookmarkTree(
  nodesById: ReadonlyMap<string, BookmarkNode>,
  phase: BookmarkTreeSnapshot['phase'],
): BookmarkTreeSnapshot {
  const sorted = [...nodesById.values()].sort(byPlace)
  const childrenByParent = Map.groupBy(sorted, ({ parentId }) => parentId ?? rootFolderId)
  // What a folder holds follows it. A set takes a folder that leads into itself only once.
  const inTree = new Set<BookmarkNode>()
  const addChildren = (id: string) => {
    for (const node of childrenByParent.get(id) ?? []) {
      if (inTree.has(node)) continue
      inTree.add(node)
      if (node.kind === 'folder') addChildren(node.id)
    }
  }
  addChildren(rootFolderId)
  // The folder of the others has not been read yet.
  const nodes = [...inTree.union(new Set(sorted))]
  return {
    phase,
    nodes,
    nodesById,
    childrenByParent,
    bookmarks: nodes.flatMap(({ id, title, url, createdAt }) =>
      url === undefined ? [] : [{ id, title, url, createdAt }],
    ),
  }
}

/** Keys are compared by code unit, never by the rules of a language. */
function byPlace(one: BookmarkNode, other: BookmarkNode): number {
  if (one.positionKey !== other.positionKey) return one.positionKey < other.positionKey ? -1 : 1
  return one.id < other.id ? -1 : 1
}

/** None for the top. */
export function normalizeFolderId(id: string | undefined): string | undefined {
  const trimmed = id?.trim()
  return trimmed === rootFolderId ? undefined : trimmed || undefined
}

export function childrenOf(
  tree: BookmarkTreeSnapshot,
  folderId: string | undefined,
): readonly BookmarkNode[] {
  return tree.childrenByParent.get(normalizeFolderId(folderId) ?? rootFolderId) ?? []
}

export function folderById(tree: BookmarkTreeSnapshot, id: string | undefined): BookmarkNode | undefined {
  const node = tree.nodesById.get(id ?? '')
  return node?.kind === 'folder' ? node : undefined
}

export function bookmarkByUrl(tree: BookmarkTreeSnapshot, url: string): BookmarkRecord | undefined {
  const wanted = url.trim()
  return wanted === '' ? undefined : tree.bookmarks.find((bookmark) => bookmark.url.trim() === wanted)
}

export function recentBookmarks(tree: BookmarkTreeSnapshot): readonly BookmarkRecord[] {
  return tree.bookmarks.toSorted((one, other) => other.createdAt - one.createdAt).slice(0, 2)
}

export function searchNodes(tree: BookmarkTreeSnapshot, query: string): readonly BookmarkNode[] {
  return findByWords(tree.nodes, query, ({ title, url = '' }) => [title, url])
}

/** The names of the folders that lead there. */
export function folderPath(tree: BookmarkTreeSnapshot, folder: BookmarkNode): string {
  const way = new Set<BookmarkNode>()
  for (let each: BookmarkNode | undefined = folder; each && !way.has(each); ) {
    way.add(each)
    each = folderById(tree, each.parentId)
  }
  return [...way]
    .map(({ title }) => title)
    .reverse()
    .join(' / ')
}

/** Of all that a folder holds, and what its folders hold. */
export function idsBelow(tree: BookmarkTreeSnapshot, folderId: string): ReadonlySet<string> {
  const ids = new Set([folderId])
  // What is added on the way is visited as well.
  for (const id of ids) for (const child of childrenOf(tree, id)) ids.add(child.id)
  ids.delete(folderId)
  return ids
}

/** Where a node may go: a folder never into itself. */
export function moveCandidateFolders(
  tree: BookmarkTreeSnapshot,
  node: BookmarkNode,
): readonly BookmarkNode[] {
  const below = idsBelow(tree, node.id)
  return tree.nodes
    .filter(({ id, kind }) => kind === 'folder' && id !== node.id && !below.has(id))
    .sort((one, other) => (one.title < other.title ? -1 : Number(one.title > other.title)))
}

/**
 * The index that puts a node in front of a sibling of its own kind, or without one behind the last of them: folders and
 * bookmarks are shown apart. `undefined` when it stands there already, -1 when there is no such sibling.
 */
export function placeBefore(
  tree: BookmarkTreeSnapshot,
  node: BookmarkNode,
  beforeId: string | undefined,
): number | undefined {
  const siblings = childrenOf(tree, node.parentId)
  const sameKind = siblings.filter(({ kind }) => kind === node.kind)
  const others = sameKind.filter(({ id }) => id !== node.id)
  const place = beforeId === undefined ? others.length : others.findIndex(({ id }) => id === beforeId)
  if (place < 0) return -1
  if (place === sameKind.findIndex(({ id }) => id === node.id)) return undefined
  const rest = siblings.filter(({ id }) => id !== node.id)
  if (beforeId !== undefined) return rest.findIndex(({ id }) => id === beforeId)
  return rest.findLastIndex(({ kind }) => kind === node.kind) + 1
}

export interface AddBookmarkRequest {
  readonly title: string
  readonly url: string
}

export function isBookmarkable(url: string): boolean {
  return /^(https?|file):$/.test(URL.parse(url.trim())?.protocol ?? '')
}

/** The title that a page is saved under; one without any is called after its site or file. */
export function effectiveTitle({ title, url }: AddBookmarkRequest): string {
  const { hostname = '', protocol, pathname = '' } = URL.parse(url.trim()) ?? {}
  return title.trim() || hostname || (protocol === 'file:' && pathname) || url.trim()
}
