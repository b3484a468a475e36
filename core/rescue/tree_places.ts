import { readFileSync, writeFileSync } from 'node:fs'
import { isDeepStrictEqual } from 'node:util'
import type { ReadableDb } from '../runtime/database.ts'

/** Where the tree of each table and each index begins. */
export interface TreePlaces {
  readonly userVersion: number
  /** Another one means that tables or their places have changed. */
  readonly schemaVersion: number
  readonly roots: Readonly<Record<string, number>>
  /** Of what was never there, nobody is told that it is lost. */
  readonly emptyTables?: readonly string[]
}

export const placesFile = (path: string) => `${path}-places`

/** Beside the database: the page that tells it may be the damaged one. To be called when something has changed. */
export function notePlaces(db: ReadableDb, path: string): void {
  const trees = db.all<{ type: string; name: string; rootpage: number }>(
    'SELECT type, name, rootpage FROM sqlite_schema WHERE rootpage > 1',
  )
  const tables = trees.filter(({ type }) => type === 'table').map(({ name }) => name)
  const places: TreePlaces = {
    userVersion: numberOf(db, 'user_version'),
    schemaVersion: numberOf(db, 'schema_version'),
    roots: Object.fromEntries(trees.map(({ name, rootpage }) => [name, rootpage])),
    emptyTables: tables.filter((name) => db.get(`SELECT 1 FROM "${name}" LIMIT 1`) === undefined),
  }
  if (isDeepStrictEqual(places, readNotedPlaces(path))) return
  writeFileSync(placesFile(path), JSON.stringify(places), { mode: 0o600 })
}

function numberOf(db: ReadableDb, pragma: string): number {
  return db.get<Record<string, number>>(`PRAGMA ${pragma}`)?.[pragma] ?? 0
}

/** None beside a database that has never been opened whole. */
export function readNotedPlaces(path: string): TreePlaces | undefined {
  try {
    return JSON.parse(readFileSync(placesFile(path), 'utf8')) as TreePlaces
  } catch {
    return undefined
  }
}
