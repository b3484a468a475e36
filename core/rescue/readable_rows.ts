import { PageFile } from './page_file.ts'
import { readTreePage, type StoredRow } from './tree_page.ts'
import type { TreePlaces } from './tree_places.ts'

/** The tables and indexes that got such pages, and those that some may have belonged to. */
interface LoosePages {
  readonly placed: ReadonlySet<string>
  readonly unplaced: ReadonlySet<string>
}

interface LooseRows {
  readonly takes: (name: string, row: StoredRow) => boolean
  readonly lacksRows: (name: string) => boolean
}

interface NumberRange {
  readonly after: number
  readonly upTo: number
}

/** Everything in a damaged database that can still be read. */
export class ReadableRows {
  readonly places: TreePlaces
  readonly #pages: PageFile
  readonly #trees: ReadonlyMap<number, readonly number[]>
  readonly #parents = new Map<number, number>()
  readonly #names: Map<number, string>
  /** Free pages, and missing ones whose table or index is known. */
  readonly #explained: ReadonlySet<number>
  /** How many pages of each table and index can't be read. */
  readonly missingPages: ReadonlyMap<string, number>
  #rowCounts: ReadonlyMap<string, number> | undefined

  /** `noted` says more than the file as long as it tells of the same tables. None when neither knows any. */
  static open(path: string, noted: TreePlaces | undefined): ReadableRows | undefined {
    const pages = new PageFile(path)
    const first = firstPage(pages)
    const isNoted = noted && (!first || noted.schemaVersion === first.readUInt32BE(40))
    const places = isNoted ? noted : findPlaces(pages, noted)
    if (Object.keys(places.roots).length > 0) return new ReadableRows(pages, places)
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
    const owned = missing.filter((number) => this.#ownerOf(number) !== undefined)
    this.#explained = new Set([...free, ...owned])
    const owners = owned.flatMap((number) => this.#ownerOf(number) ?? [])
    this.missingPages = new Map(
      [...Map.groupBy(owners, (name) => name)].map(([name, { length }]) => [name, length]),
    )
  }

  /**
   * Gives the pages that nothing leads to any more to the one table or index that lacks some and takes all their rows. Where several would, nobody knows whose they are, and they stay without a name.
   */
  placeLoosePages({ takes, lacksRows }: LooseRows): LoosePages {
    const takers = new Map<number, readonly string[]>()
    for (const number of this.#trees.keys()) {
      const top = this.#topOf(number)
      if (top === undefined || this.#names.has(top)) continue
      for (const row of readTreePage(this.#pages, number)?.rows() ?? []) {
        const names = takers.get(top) ?? [...this.#names.values()]
        if (row)
          takers.set(
            top,
            names.filter((name) => takes(name, row)),
          )
      }
    }
    const lacking = new Set(
      [...new Set([...takers.values()].flat())].filter(
        (name) => this.missingPages.has(name) || lacksRows(name),
      ),
    )
    const placed = new Set<string>()
    const unplaced = new Set<string>()
    for (const [top, names] of takers) {
      const torn = names.filter((name) => lacking.has(name))
      const [only] = torn
      if (only !== undefined && torn.length === 1) {
        this.#names.set(top, only)
        placed.add(only)
      } else for (const name of torn.length > 0 ? torn : names) unplaced.add(name)
    }
    this.#rowCounts = undefined
    return { placed, unplaced }
  }

  /**
   * Calls `take` for every row whose table or index is known, and without a row in the place of each that can't be
   * read.
   */
  forEach(take: (row: StoredRow | undefined, name: string) => void): void {
    for (const number of this.#trees.keys()) {
      const name = this.#ownerOf(number)
      if (name === undefined) continue
      for (const row of readTreePage(this.#pages, number)?.rows() ?? []) take(row, name)
    }
  }

  rowsOf(wanted: string): readonly (StoredRow | undefined)[] {
    const numbers = [...this.#trees.keys()].filter((number) => this.#ownerOf(number) === wanted)
    return numbers.flatMap((number) => readTreePage(this.#pages, number)?.rows() ?? [])
  }

  /** Also those that can't be read. */
  countRows(wanted: string): number {
    this.#rowCounts ??= this.#countAllRows()
    return this.#rowCounts.get(wanted) ?? 0
  }

  #countAllRows(): ReadonlyMap<string, number> {
    const counts = new Map<string, number>()
    for (const number of this.#trees.keys()) {
      const name = this.#ownerOf(number)
      const { rowCount = 0 } = (name !== undefined && readTreePage(this.#pages, number)) || {}
      if (name !== undefined) counts.set(name, (counts.get(name) ?? 0) + rowCount)
    }
    return counts
  }

  /** Where in a table its missing pages were, by the numbers of the rows. */
  missingNumbers(table: string): readonly NumberRange[] {
    const missing = new Set([...this.#parents.keys(), ...this.#names.keys()]).difference(this.#trees)
    return [...missing].filter((page) => this.#ownerOf(page) === table).map((page) => this.#numbersOn(page))
  }

  /** The pages above tell which number each page ends with. */
  #numbersOn(page: number): NumberRange {
    const parent = this.#parents.get(page)
    const above = parent === undefined ? undefined : readTreePage(this.#pages, parent)
    if (parent === undefined || !above) return { after: 0, upTo: Number.MAX_SAFE_INTEGER }
    const { after, upTo } = this.#numbersOn(parent)
    const at = above.children.indexOf(page)
    const last = above.lastNumbers()
    return { after: last[at - 1] ?? after, upTo: last[at] ?? upTo }
  }

  /**
   * Whether there are pages that can't be read and that nothing leads to: rows of any table with a missing page may have
   * stood there. To be asked when all rows have been read.
   */
  hasStrayPages(): boolean {
    for (let number = 2; number <= this.#pages.count; number++) {
      if (this.#explained.has(number) || this.#pages.continuing.has(number)) continue
      const tree = readTreePage(this.#pages, number)
      if (!tree) return true
      const isKnown = this.#ownerOf(number) !== undefined || tree.children.length > 0
      if (!isKnown && tree.rows().every((row) => !row)) return true
    }
    return false
  }

  close(): void {
    this.#pages.close()
  }

  #ownerOf(number: number): string | undefined {
    const top = this.#topOf(number)
    return top === undefined ? undefined : this.#names.get(top)
  }

  #topOf(number: number): number | undefined {
    let top = number
    // A damaged page may lead in a circle.
    for (let depth = 0; depth < 20; depth++) {
      const parent = this.#parents.get(top)
      if (parent === undefined) return top
      top = parent
    }
    return undefined
  }
}

function firstPage(pages: PageFile): Buffer | undefined {
  const page = pages.page(1)
  return page?.toString('latin1', 0, 16) === 'SQLite format 3\0' ? page : undefined
}

/** The list of all tables and indexes, wherever a page of it lies: the first one, which leads there, may be damaged. */
function findPlaces(pages: PageFile, noted: TreePlaces | undefined): TreePlaces {
  const roots: Record<string, number> = { ...noted?.roots }
  for (let number = 1; number <= pages.count; number++) {
    for (const { values = [] } of readTreePage(pages, number)
      ?.rows()
      .filter((row) => row !== undefined) ?? []) {
      const [type, name, , root] = values
      const isOne = values.length === 5 && (type === 'table' || type === 'index')
      if (isOne && typeof name === 'string' && Number(root) > 1) roots[name] = Number(root)
    }
  }
  const first = pages.page(1)
  return {
    ...noted,
    userVersion: first?.readUInt32BE(60) ?? 0,
    schemaVersion: first?.readUInt32BE(40) ?? 0,
    roots,
  }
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
