import type { LostData } from '../../protocol/lost_data.ts'
import type { ReadableDb, WritableDb } from '../runtime/database.ts'
import { parseJson } from '../runtime/parse_json.ts'

/** In the words of a person. What comes back by itself is nothing to speak of. */
const kinds: Readonly<Record<string, LostData | undefined>> = {
  // Windows and tabs are made anew for the addresses that were open in them.
  browser_window: undefined,
  tab: undefined,
  navigation_entry: 'tabs',
  tab_page_state: undefined,
  tab_session: undefined,
  tab_answer: undefined,
  tab_thumbnail: undefined,
  visit: 'history',
  visited_address: undefined,
  visit_unsent: undefined,
  visit_removal: undefined,
  bookmark_node: 'bookmarks',
  bookmark_change: undefined,
  bookmark_chosen_folder: undefined,
  download: 'downloads',
  agent_thread: 'chats',
  agent_run: undefined,
  agent_item: 'chats',
  agent_image: 'chats',
  agent_image_frame: undefined,
  agent_image_waiting: undefined,
  agent_site: undefined,
  adaptation_version: undefined,
  adaptation_site: undefined,
  adaptation_session: undefined,
  learning_notebook: 'notebooks',
  learning_material: 'notebooks',
  learning_passage: 'notebooks',
  learning_unit: 'notebooks',
  learning_concept: 'notebooks',
  learning_revisit: undefined,
  learning_source: undefined,
  learning_task: undefined,
  learning_answer: undefined,
  learning_book: undefined,
  learning_share: undefined,
  learning_study: 'notebooks',
  learning_card_session: undefined,
  learning_lesson_page: undefined,
  learning_activity_draft: 'notebooks',
  learning_submission: 'notebooks',
  preference: 'settings',
  site_setting: 'settings',
  reader_article: 'settings',
  ai_provider: 'aiSettings',
  ai_model: 'aiSettings',
  ai_agent: 'aiSettings',
  user_script: 'userscripts',
  user_script_value: 'userscripts',
  user_script_file: undefined,
  extension: 'extensions',
  extension_catalog: 'extensionLibrary',
  extension_kept: undefined,
  extension_device: undefined,
  extension_restore: undefined,
  installation: undefined,
  account_session: undefined,
  account_flow: undefined,
  account_farewell: undefined,
  account_device: undefined,
  sync_vault: undefined,
  seen_guide: undefined,
  setting_file: undefined,
  restored_setting: undefined,
  told_setting: undefined,
  device_tabs: undefined,
  device_tab_icon: undefined,
  sync_state: undefined,
  sync_record: undefined,
  sync_place: undefined,
  site_page: undefined,
  site_page_icon: undefined,
  site_icon: undefined,
  site_icon_picture: undefined,
  site_cover: undefined,
}

/** What a person misses first stands first. */
const order: readonly LostData[] = [...new Set([...Object.values(kinds), 'other' as const])].filter(
  (kind) => kind !== undefined,
)

/** Where only these are left, a person finds nothing. */
const accessories = new Set([
  'agent_thread',
  'agent_image',
  'learning_passage',
  'learning_concept',
  'learning_study',
  'learning_activity_draft',
  'learning_submission',
  'ai_model',
  'ai_agent',
  'user_script_value',
])

interface Losses {
  /** Kinds of data that are lost in part. */
  readonly lost: readonly LostData[]
  /** Kinds of data that are lost completely. */
  readonly gone: readonly LostData[]
  readonly notedAtMs?: number
}

export function readLostData(db: ReadableDb): Losses {
  const row = db.get<{ value: string }>("SELECT value FROM installation WHERE name = 'lostData'")
  const noted = row && (parseJson(row.value) as Losses | readonly LostData[] | undefined)
  // Older versions knew of no difference.
  if (Array.isArray(noted)) return { lost: noted, gone: [] }
  return (noted as Losses | undefined) ?? { lost: [], gone: [] }
}

/**
 * Nobody may have read yet what was lost before. To be called before anything new is stored. Answers whether the person
 * will miss anything.
 */
export function noteLostTables(db: WritableDb, tables: ReadonlySet<string>): boolean {
  const before = readLostData(db)
  const added = [...tables].flatMap((table) => (table in kinds ? (kinds[table] ?? []) : ['other' as const]))
  const named = new Set([...before.gone, ...before.lost, ...added])
  if (added.length === 0) return false
  const isGone = (kind: LostData) =>
    before.gone.includes(kind) || (added.includes(kind) && !isAnyLeft(db, kind))
  const all = order.filter((kind) => named.has(kind))
  const { gone = [], lost = [] } = Object.groupBy(all, (kind) => (isGone(kind) ? 'gone' : 'lost'))
  const losses: Losses = { lost, gone, notedAtMs: Date.now() }
  db.run("INSERT OR REPLACE INTO installation (name, value) VALUES ('lostData', ?)", JSON.stringify(losses))
  return true
}

function isAnyLeft(db: ReadableDb, kind: LostData): boolean {
  const tables = Object.keys(kinds).filter((table) => kinds[table] === kind && !accessories.has(table))
  // Nobody knows what else there was.
  return tables.length === 0 || tables.some((table) => db.get(`SELECT 1 FROM ${table} LIMIT 1`) !== undefined)
}

export function forgetLostData(db: WritableDb): void {
  db.run("DELETE FROM installation WHERE name = 'lostData'")
}
