import {
  type BookmarkResult,
  insertNode,
  normalizeFolderId,
  placeNodeAt,
  refreshBookmarks,
  removeNode,
  updateNode,
} from '../../../browser/bookmarks/bookmarks.ts'
import type { WindowFamily } from '../family.ts'
import { type BookmarkQuery, ExtensionBookmarkTree } from './bookmark_tree_view.ts'

interface Details {
  readonly parentId?: string
  readonly index?: number
  readonly title?: string
  readonly url?: string
}

/** As they are now, whoever has changed them. */
async function readTree(): Promise<ExtensionBookmarkTree> {
  const { phase, nodes } = await refreshBookmarks()
  if (phase !== 'loaded') throw new Error('The bookmarks could not be read')
  return new ExtensionBookmarkTree(nodes)
}

function finish<T>(result: BookmarkResult<T>): T {
  if (result.outcome === 'success') return result.value
  throw result.outcome === 'failure' ? result.error : new Error('Bookmark operation was not completed')
}

function require<T>(value: T | null | undefined, message: string): T {
  if (value == null) throw new Error(message)
  return value
}

async function remove(id: string, isWithChildren: boolean): Promise<void> {
  const tree = await readTree()
  tree.requireWritableNode(id)
  if (!isWithChildren && tree.childIds(id).length > 0)
    throw new Error('A nonempty bookmark folder requires removeTree')
  finish(await removeNode(id))
}

export const bookmarks: WindowFamily = {
  async create(_, details: Details | null) {
    const { parentId = 'root', index, title = '', url } = require(details, 'Bookmark details are required')
    const tree = await readTree()
    tree.requireFolderParent(parentId)
    const created = finish(await insertNode({ title, url, parentId: normalizeFolderId(parentId), index }))
    return (await readTree()).toExtensionNode(created.id)
  },
  async get(_, ids: string | readonly string[] | null) {
    const tree = await readTree()
    return [require(ids, 'Bookmark IDs are required')].flat().map((id) => tree.toExtensionNode(id))
  },
  async getChildren(_, id: string | null) {
    const tree = await readTree()
    return tree.childIds(require(id, 'Parent ID is required')).map((child) => tree.toExtensionNode(child))
  },
  async getRecent(_, count: unknown) {
    if (typeof count !== 'number' || count < 0) throw new Error('A nonnegative count is required')
    return (await readTree()).recent(count)
  },
  getSubTree: async (_, id: string | null) => [
    (await readTree()).toExtensionNode(require(id, 'Bookmark ID is required'), true),
  ],
  getTree: async () => [(await readTree()).toExtensionNode('0', true)],
  async move(_, id: string, destination: Details | null) {
    const tree = await readTree()
    tree.requireWritableNode(id)
    const { parentId, index } = require(destination, 'Bookmark destination is required')
    if (parentId !== undefined) tree.requireFolderParent(parentId)
    finish(await placeNodeAt(id, { parentId, index }))
    return (await readTree()).toExtensionNode(id)
  },
  remove: (_, id: string) => remove(id, false),
  removeTree: (_, id: string) => remove(id, true),
  async search(_, query: string | BookmarkQuery | null) {
    const wanted = require(query, 'Search query is required')
    return (await readTree()).search(typeof wanted === 'string' ? { query: wanted } : wanted)
  },
  async update(_, id: string, changes: Details | null) {
    const tree = await readTree()
    tree.requireWritableNode(id)
    const { title, url } = require(changes, 'Bookmark changes are required')
    finish(await updateNode(id, { title, url }))
    return (await readTree()).toExtensionNode(id)
  },
}
