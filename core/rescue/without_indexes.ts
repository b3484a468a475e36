import type { Database } from '../runtime/database.ts'

interface Made {
  readonly type: 'index' | 'trigger'
  readonly name: string
  readonly sql: string
}

/**
 * Row by row, indexes and triggers take ten times as long as all the rest; an index that is filled in one go takes next
 * to nothing. Those that refuse a row stay. Whatever triggers would have written has to be written by `work`.
 */
export function withoutIndexes(db: Database, work: () => void): void {
  const made = db.all<Made>(
    "SELECT type, name, sql FROM sqlite_schema WHERE type = 'trigger' OR sql LIKE 'CREATE INDEX %'",
  )
  for (const { type, name } of made) db.execute(`DROP ${type} "${name}"`)
  work()
  for (const { sql } of made) db.execute(sql)
}
