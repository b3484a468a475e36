import { atom } from 'jotai'
import * as calls from '../../../protocol/bookmarks.ts'
import { type AnyOperation, type ArgumentsOf, Handle, type ResultOf } from '../../../protocol/wire/wire.ts'
import { callsWith } from '../../core_bridge/runtime/call_core.ts'
import { type OperationResult, runRepositoryAction } from '../../core_bridge/runtime/repository_support.ts'
import { requireNonBlank } from '../../platform/misuse.ts'
import { store } from '../../platform/store.ts'
import {
  type AddBookmarkRequest,
  type BookmarkTreeSnapshot,
  bookmarkByUrl,
  bookmarkTree,
  effectiveTitle,
  isBookmarkable,
  normalizeFolderId,
  placeBefore,
} from './bookmark_tree.ts'

const treeProvider = atom(bookmarkTree(new Map(), 'loading'))
/** The tree as the window knows it. Whoever shows it first has it read. */
export const browserBookmarkProvider = atom(
  (get) => get(treeProvider),
  () => void loadBookmarks(),
)
browserBookmarkProvider.onMount = (load) => load()

const callBookmarks = callsWith({ bookmarks: Handle.standing('BrowserBookmarks') })
let revision = 0
let nodesById: ReadonlyMap<string, calls.BookmarkNode> = new Map()
let latestReading: Promise<BookmarkTreeSnapshot> | undefined

/** For the first frame, which shows no others. */
export async function loadTopBookmarks(): Promise<void> {
  if (latestReading) return
  const top = await readTop()
  // Whoever reads all of them meanwhile knows better.
  if (latestReading) return
  nodesById = withChanges(nodesById, { nodes: top, removedIds: [] })
  store.set(treeProvider, bookmarkTree(nodesById, 'loading'))
}

/** Resolves when all bookmarks are known, or when they can't be read. */
export function loadBookmarks(): Promise<BookmarkTreeSnapshot> {
  const isFailed = store.get(treeProvider).phase === 'failed'
  return latestReading && !isFailed ? latestReading : refreshBookmarks()
}

/**
 * For whoever has changed bookmarks past this store: reads what is new. Readings follow each other, so that none brings
 * back an older state.
 */
export function refreshBookmarks(): Promise<BookmarkTreeSnapshot> {
  latestReading = (latestReading ?? Promise.resolve()).then(readChanges)
  return latestReading
}

async function readChanges(): Promise<BookmarkTreeSnapshot> {
  for (;;) {
    const since = revision
    const result = await run('bookmark.listBookmarkNodes', calls.getBookmarkChanges, () => ({ since }))
    if (result.outcome !== 'success') {
      // What is known already is still the best there is.
      if (store.get(treeProvider).phase === 'loading')
        store.set(treeProvider, bookmarkTree(nodesById, 'failed'))
      return store.get(treeProvider)
    }
    const changes = result.value
    if (changes.nodes.length > 0 || changes.removedIds.length > 0 || changes.isAnew) {
      nodesById = withChanges(changes.isAnew ? new Map() : nodesById, changes)
    }
    revision = changes.revision
    // The first screens show what lies at the top, and needn't wait for thousands of others.
    if (since === 0 && !changes.isLast) {
      nodesById = withChanges(nodesById, { nodes: await readTop(), removedIds: [] })
    }
    const phase = changes.isLast ? 'loaded' : 'loading'
    const shown = store.get(treeProvider)
    if (shown.nodesById !== nodesById || shown.phase !== phase) {
      store.set(treeProvider, bookmarkTree(nodesById, phase))
    }
    if (changes.isLast) return store.get(treeProvider)
  }
}

async function readTop(): Promise<readonly calls.BookmarkNode[]> {
  const args = () => ({ parentId: undefined })
  const top = await run('bookmark.listBookmarkChildren', calls.getBookmarkChildren, args)
  return top.outcome === 'success' ? top.value : []
}

function withChanges(
  known: ReadonlyMap<string, calls.BookmarkNode>,
  { nodes, removedIds }: Pick<calls.BookmarkChanges, 'nodes' | 'removedIds'>,
): ReadonlyMap<string, calls.BookmarkNode> {
  const next = new Map(known)
  for (const id of removedIds) next.delete(id)
  for (const node of nodes) next.set(node.id, node)
  return next
}

function run<O extends AnyOperation>(
  label: string,
  operation: O,
  args: () => Omit<ArgumentsOf<O>, 'bookmarks'>,
): Promise<OperationResult<ResultOf<O>>> {
  return runRepositoryAction(label, async () => callBookmarks(operation, args()))
}

/** Answers what the core did, whatever else happens meanwhile; by then the tree shows it. */
async function change<O extends AnyOperation>(
  label: string,
  operation: O,
  args: () => Omit<ArgumentsOf<O>, 'bookmarks'>,
): Promise<OperationResult<ResultOf<O>>> {
  const result = await run(label, operation, args)
  await refreshBookmarks()
  return result
}

export type BookmarkResult<T> = OperationResult<T>

export function addBookmark(request: AddBookmarkRequest): Promise<BookmarkResult<calls.BookmarkRecord>> {
  return change('bookmark.addBookmark', calls.addBookmark, () => ({
    url: requireNonBlank(request.url, 'url'),
    title: requireNonBlank(effectiveTitle(request), 'title'),
  }))
}

/** A folder goes with all it holds. */
export function removeNode(nodeId: string): Promise<BookmarkResult<void>> {
  return change('bookmark.removeBookmark', calls.removeBookmark, () => ({
    nodeId: requireNonBlank(nodeId, 'bookmarkId'),
  }))
}

/** Into a folder, or without one to the top. */
export function moveNode(nodeId: string, parentId: string | undefined): Promise<BookmarkResult<void>> {
  return change('bookmark.moveNode', calls.moveBookmarkNode, () => ({
    nodeId: requireNonBlank(nodeId, 'nodeId'),
    parentId: normalizeFolderId(parentId),
    positionKey: undefined,
  }))
}

export function renameNode(nodeId: string, title: string): Promise<BookmarkResult<void>> {
  return change('bookmark.renameNode', calls.renameBookmarkNode, () => ({
    nodeId: requireNonBlank(nodeId, 'nodeId'),
    title: requireNonBlank(title, 'title'),
  }))
}

export function updateNodeUrl(nodeId: string, url: string): Promise<BookmarkResult<calls.BookmarkNode>> {
  return updateNode(nodeId, { url })
}

/** What is not given stays as it is. */
export function updateNode(
  nodeId: string,
  { title, url }: { readonly title?: string | undefined; readonly url?: string | undefined },
): Promise<BookmarkResult<calls.BookmarkNode>> {
  return change('bookmark.updateNode', calls.updateBookmarkNode, () => ({ nodeId, title, url }))
}

type Place = Pick<ArgumentsOf<typeof calls.placeBookmarkNode>, 'parentId' | 'index'>

/** A bookmark, or without an address a folder. */
export function insertNode(
  node: { readonly title: string; readonly url: string | undefined } & Place,
): Promise<BookmarkResult<calls.BookmarkNode>> {
  return change('bookmark.insertNode', calls.insertBookmarkNode, () => node)
}

/** Among siblings of both kinds, the node itself taken out first; without an index behind all of them. */
export function placeNodeAt(nodeId: string, place: Place): Promise<BookmarkResult<calls.BookmarkNode>> {
  return change('bookmark.placeNode', calls.placeBookmarkNode, () => ({ nodeId, ...place }))
}

export function createFolder(
  title: string,
  parentId: string | undefined,
): Promise<BookmarkResult<calls.BookmarkNode>> {
  return change('bookmark.createFolder', calls.createBookmarkFolder, () => ({
    title: requireNonBlank(title, 'title'),
    parentId: normalizeFolderId(parentId),
  }))
}

export function importBookmarks(
  imported: readonly calls.ImportedBookmark[],
): Promise<BookmarkResult<number>> {
  return change('bookmark.importBookmarks', calls.importBookmarks, () => ({ imported }))
}

/** Two bookmarks side by side become a folder in the place of the target. Answers the folder. */
export function groupBookmarks(
  draggedId: string,
  targetId: string,
  title: string,
): Promise<BookmarkResult<calls.BookmarkNode>> {
  return change('bookmark.groupBookmarks', calls.groupBookmarks, () => ({ draggedId, targetId, title }))
}

/** In front of a sibling of its own kind, or without one behind the last of them. Answers whether it is there. */
export async function placeNode(nodeId: string, beforeId?: string): Promise<boolean> {
  const tree = store.get(treeProvider)
  const node = tree.nodesById.get(nodeId)
  if (!node || nodeId === beforeId) return false
  const index = placeBefore(tree, node, beforeId)
  if (index === undefined) return true
  if (index < 0) return false
  const args = () => ({ nodeId, parentId: undefined, index })
  return (await change('bookmark.placeNode', calls.placeBookmarkNode, args)).outcome === 'success'
}

/** Saves the page, or removes it when it is saved. Answers what was done; nothing for a page that can't be saved. */
export async function toggleBookmark(
  request: AddBookmarkRequest,
): Promise<BookmarkResult<'added' | 'removed'> | undefined> {
  const tree = await loadBookmarks()
  if (tree.phase !== 'loaded' || !isBookmarkable(request.url)) return undefined
  const saved = bookmarkByUrl(tree, request.url)
  const result = saved ? await removeNode(saved.id) : await addBookmark(request)
  return result.outcome === 'success' ? { ...result, value: saved ? 'removed' : 'added' } : result
}
