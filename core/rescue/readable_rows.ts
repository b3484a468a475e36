import { PageFile } from './page_file.ts'
import { readTreePage, type StoredRow } from './tree_page.ts'
import type { TreePlaces } from './tree_places.ts'

/** Everything in a damaged database that can still be read. */
export class ReadableRows {
  readonly places: TreePlaces
  readonly #pages: PageFile
  readonly #trees: ReadonlyMap<number, readonly number[]>
  readonly #parents = new Map<number, number>()
  readonly #names: ReadonlyMap<number, string>
  /** How many pages of each table and index can't be read. */
  readonly missingPages: ReadonlyMap<string, number>

  /** `noted` stands in for the first page. None when both are missing. */
  static open(path: string, noted: TreePlaces | undefined): ReadableRows | undefined {
    const pages = new PageFile(path)
    const isNoted = noted && noted.schemaVersion === firstPage(pages)?.readUInt32BE(40)
    const places = isNoted ? noted : (readPlaces(pages) ?? noted)
    if (places) return new ReadableRows(pages, places)
    pages.close()
    return undefined
  }

  private constructor(pages: PageFile, places: TreePlaces) {
    this.#pages = pages
    this.places = places
    this.#names = new Map([
      [1, 'sqlite_schema'],
      ...Object.entries(places.roots).map(([name, root]) => [root, name] as const),
    ])
    const free = freePages(pages)
    const trees = new Map<number, readonly number[]>()
    for (let number = 1; number <= pages.count; number++) {
      const tree = free.has(number) ? undefined : readTreePage(pages, number)
      if (tree) trees.set(number, tree.children)
    }
    this.#trees = trees
    for (const [parent, children] of trees) for (const child of children) this.#parents.set(child, parent)
    const missing = [...new Set([...this.#parents.keys(), ...this.#names.keys()])].filter(
      (each) => !trees.has(each),
    )
    const owners = missing.flatMap((number) => this.#ownerOf(number) ?? [])
    this.missingPages = new Map(
      [...Map.groupBy(owners, (name) => name)].map(([name, { length }]) => [name, length]),
    )
  }

  /**
   * Calls `take` for every row, with the name of its table or index; without one when the page that led there is
   * missing, and without a row in the place of each that can't be read.
   */
  forEach(take: (row: StoredRow | undefined, name: string | undefined) => void): void {
    for (const number of this.#trees.keys()) {
      const name = this.#ownerOf(number)
      for (const row of readTreePage(this.#pages, number)?.rows() ?? []) take(row, name)
    }
  }

  close(): void {
    this.#pages.close()
  }

  #ownerOf(number: number): string | undefined {
    let root = number
    // A damaged page may lead in a circle.
    for (let depth = 0; depth < 20; depth++) {
      const parent = this.#parents.get(root)
      if (parent === undefined) return this.#names.get(root)
      root = parent
    }
    return undefined
  }
}

function firstPage(pages: PageFile): Buffer | undefined {
  const page = pages.page(1)
  return page?.toString('latin1', 0, 16) === 'SQLite format 3\0' ? page : undefined
}

/** The first page leads to the list of all tables and indexes. */
function readPlaces(pages: PageFile): TreePlaces | undefined {
  const first = firstPage(pages)
  if (!first) return undefined
  const roots: Record<string, number> = {}
  const waiting = [1]
  for (const number of waiting) {
    const tree = readTreePage(pages, number)
    if (!tree || waiting.length > pages.count) return undefined
    waiting.push(...tree.children)
    for (const row of tree.rows()) {
      if (!row) return undefined
      const [, name, , root] = row.values
      if (typeof root === 'number' && root > 1) roots[String(name)] = root
    }
  }
  return { userVersion: first.readUInt32BE(60), schemaVersion: first.readUInt32BE(40), roots }
}

/** They may still hold rows that were deleted. */
function freePages(pages: PageFile): ReadonlySet<number> {
  const free = new Set<number>()
  let trunk = firstPage(pages)?.readUInt32BE(32) ?? 0
  while (trunk > 0 && !free.has(trunk)) {
    free.add(trunk)
    const page = pages.page(trunk)
    const count = Math.min(page?.readUInt32BE(4) ?? 0, 1022)
    for (let index = 0; index < count; index++) free.add(page?.readUInt32BE(8 + index * 4) as number)
    trunk = page?.readUInt32BE(0) ?? 0
  }
  return free
}
