import { storedPreferences } from '../../protocol/preferences.ts'
import { CloudSyncPreference } from '../../protocol/sync.ts'
import { isValueOf, type Type } from '../../protocol/wire/wire.ts'
import type { WritableDb } from '../runtime/database.ts'
import { parseJson } from '../runtime/parse_json.ts'
import { unsetCloudSync } from './preferences.ts'

/** What can't be understood goes, and reads as if it had never been set. Answers how many rows that were. */
export function mendPreferences(db: WritableDb): number {
  const stored = db.all<{ name: string; value: string }>('SELECT * FROM preference')
  const unreadable = stored.filter(({ name, value }) => !isReadable(name, parseJson(value)))
  for (const { name } of unreadable) db.run('DELETE FROM preference WHERE name = ?', name)
  return unreadable.length
}

function isReadable(name: string, value: unknown): boolean {
  if (name === 'cloudSync') return isValueOf(CloudSyncPreference, { ...unsetCloudSync, ...(value as object) })
  const known = (storedPreferences as Readonly<Record<string, { get: { gives: Type<unknown> } }>>)[name]
  return value !== undefined && (!known || isValueOf(known.get.gives, value))
}
