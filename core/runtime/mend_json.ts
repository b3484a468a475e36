import type { WritableDb } from './database.ts'

const noFigures = `{"qualityNotices":[],"imageOnlyPages":[],"multiColumnPages":[],"tablePages":[],
  "unitKind":"documentBlocks","unitCount":0,"characterCount":0,"sectionCount":0}`

/** Every column that holds JSON, with what stands in for a text that is none; where nothing can, its row goes. */
const columns: readonly (readonly [table: string, column: string, substitute?: string | null])[] = [
  ['sync_record', 'clocks', '{}'],
  ['sync_record', 'others', null],
  ['device_tabs', 'tabs'],
  ['tab', 'page_state_meta', null],
  ['download', 'request', '{"trustedCertificates":[],"headers":[],"cookies":[]}'],
  ['reader_article', 'position', null],
  ['reader_article', 'bookmarks', null],
  ['site_page', 'metadata', null],
  ['ai_model', 'config'],
  ['agent_thread', 'target', '{"union":"ConversationTarget","tag":"global"}'],
  ['agent_thread', 'launch', '{"toolCallId":"","status":"failed"}'],
  ['agent_run', 'failure', null],
  ['agent_item', 'view'],
  ['extension_catalog', 'granted_permissions', '[]'],
  ['extension', 'manifest'],
  ['extension', 'permissions', '[]'],
  ['extension', 'origins', '[]'],
  ['extension_kept', 'value'],
  ['extension_device', 'installed', '[]'],
  ['extension_device', 'had', '[]'],
  ['learning_notebook', 'goal', null],
  ['learning_material', 'figures', noFigures],
  ['learning_passage', 'headings', '[]'],
  ['learning_passage', 'area', null],
  ['learning_unit', 'content', null],
  ['learning_task', 'materials'],
  ['learning_task', 'items'],
  ['learning_task', 'failure', null],
  ['learning_answer', 'answer'],
  ['learning_book', 'about'],
  ['learning_study', 'state'],
  ['learning_card_session', 'session'],
  ['learning_activity_draft', 'draft'],
  ['learning_submission', 'submission'],
  ['learning_submission', 'review', null],
]

/** A single such text would end each statement that looks into its column. Answers how many rows had one. */
export function mendJson(db: WritableDb): number {
  const changes = columns.map(([table, column, substitute]) => {
    const isBroken = `json_valid(${column}) = 0`
    if (substitute === undefined) return db.run(`DELETE FROM ${table} WHERE ${isBroken}`).changes
    return db.run(`UPDATE ${table} SET ${column} = ? WHERE ${isBroken}`, substitute).changes
  })
  return changes.reduce((sum, count) => sum + count, 0)
}
