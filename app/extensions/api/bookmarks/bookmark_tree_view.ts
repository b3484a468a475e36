import type { BookmarkNode } from '../../../browser/bookmarks/bookmarks.ts'

/** A bookmark or a folder as extensions see it. */
export interface ExtensionBookmarkNode {
  readonly id: string
  readonly title: string
  readonly url?: string
  readonly parentId?: string
  readonly index?: number
  readonly dateAdded?: number
  readonly children?: readonly ExtensionBookmarkNode[]
}

export interface BookmarkQuery {
  readonly query?: string
  readonly title?: string
  readonly url?: string
}

const topId = '0'
const rootId = 'root'

/** The bookmarks below two roots that nobody can change, as extensions expect them. */
export class ExtensionBookmarkTree {
  readonly #nodes: readonly BookmarkNode[]
  readonly #byId: ReadonlyMap<string, BookmarkNode>
  readonly #idsByParent: ReadonlyMap<string, readonly string[]>

  constructor(nodes: readonly BookmarkNode[]) {
    this.#nodes = nodes
    this.#byId = new Map(nodes.map((node) => [node.id, node]))
    const byParent = Map.groupBy(nodes, ({ parentId }) => parentId ?? rootId)
    this.#idsByParent = new Map(
      [...byParent].map(([id, children]) => [id, children.map((child) => child.id)]),
    )
  }

  requireWritableNode(id: unknown): string {
    if (typeof id !== 'string' || !this.#byId.has(id)) throw new Error('Bookmark is missing or read-only')
    return id
  }

  requireFolderParent(id: string): void {
    if (id === topId) throw new Error('The top-level root is read-only')
    if (id !== rootId && this.#byId.get(id)?.kind !== 'folder')
      throw new Error('Bookmark parent is not a folder')
  }

  childIds(id: string): readonly string[] {
    if (id === topId) return [rootId]
    return id === rootId || this.#node(id).kind === 'folder' ? (this.#idsByParent.get(id) ?? []) : []
  }

  toExtensionNode(id: string, isWhole = false): ExtensionBookmarkNode {
    const children = () => this.childIds(id).map((child) => this.toExtensionNode(child, true))
    if (id === topId) return { id, title: '', ...(isWhole && { children: children() }) }
    if (id === rootId)
      return { id, title: 'Bookmarks', parentId: topId, index: 0, ...(isWhole && { children: children() }) }
    const { title, url, parentId = rootId, createdAt, kind } = this.#node(id)
    return {
      id,
      title,
      ...(url !== undefined && { url }),
      parentId,
      index: (this.#idsByParent.get(parentId) ?? []).indexOf(id),
      dateAdded: createdAt,
      ...(isWhole && kind === 'folder' && { children: children() }),
    }
  }

  recent(count: number): readonly ExtensionBookmarkNode[] {
    return this.#nodes
      .filter(({ kind }) => kind === 'bookmark')
      .toSorted((one, other) => other.createdAt - one.createdAt)
      .slice(0, count)
      .map(({ id }) => this.toExtensionNode(id))
  }

  /** Folders too. Every word stands in the title or in the address. */
  search({ query = '', title, url }: BookmarkQuery): readonly ExtensionBookmarkNode[] {
    const words = query.toLowerCase().split(/\s+/).filter(Boolean)
    return this.#nodes
      .filter(
        (node) =>
          (title === undefined || node.title === title) &&
          (url === undefined || node.url === url) &&
          words.every(
            (word) => node.title.toLowerCase().includes(word) || node.url?.toLowerCase().includes(word),
          ),
      )
      .map(({ id }) => this.toExtensionNode(id))
  }

  #node(id: string): BookmarkNode {
    const node = this.#byId.get(id)
    if (!node) throw new Error(`Bookmark ${id} does not exist`)
    return node
  }
}
