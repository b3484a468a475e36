import type { LostData } from '../../protocol/lost_data.ts'
import type { ReadableDb, WritableDb } from '../runtime/database.ts'
import { parseJson } from '../runtime/parse_json.ts'

/** In the words of a person. What comes back by itself is nothing to speak of. */
const kinds: Readonly<Record<string, LostData | undefined>> = {
  browser_window: 'tabs',
  tab: 'tabs',
  navigation_entry: 'tabs',
  tab_page_state: 'tabs',
  tab_thumbnail: undefined,
  visit: 'history',
  visited_address: undefined,
  bookmark_node: 'bookmarks',
  bookmark_change: undefined,
  preference: 'settings',
  site_setting: 'settings',
  installation: undefined,
  site_page: undefined,
  site_page_icon: undefined,
  site_icon: undefined,
  site_icon_picture: undefined,
  site_cover: undefined,
}

export function readLostData(db: ReadableDb): readonly LostData[] {
  const row = db.get<{ value: string }>("SELECT value FROM installation WHERE name = 'lostData'")
  return row ? ((parseJson(row.value) as LostData[] | undefined) ?? []) : []
}

/** Nobody may have read yet what was lost before. */
export function noteLostTables(db: WritableDb, tables: ReadonlySet<string>): void {
  const added = [...tables].flatMap((table) => (table in kinds ? (kinds[table] ?? []) : ['other' as const]))
  const lost = [...new Set([...readLostData(db), ...added])]
  if (lost.length === 0) return
  db.run("INSERT OR REPLACE INTO installation (name, value) VALUES ('lostData', ?)", JSON.stringify(lost))
}

export function forgetLostData(db: WritableDb): void {
  db.run("DELETE FROM installation WHERE name = 'lostData'")
}
