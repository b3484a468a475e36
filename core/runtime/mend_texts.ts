import { ProviderProtocol } from '../../protocol/agent_config.ts'
import { AgentThreadExecutionStatus, AgentThreadModelStopReason } from '../../protocol/agent_threads.ts'
import { DownloadState } from '../../protocol/downloads.ts'
import { ExtensionRecoveryState, ExtensionRestoreIssue } from '../../protocol/extensions.ts'
import { LearningOutcome, LearningSubmissionStatus } from '../../protocol/learning/activities.ts'
import { SectionProgress } from '../../protocol/learning/blocks.ts'
import { LearningMaterialFormat } from '../../protocol/learning/materials.ts'
import { LearningLanguage } from '../../protocol/learning/notebooks.ts'
import { LearningTaskStatus } from '../../protocol/learning/tasks.ts'
import { BrowserSitePermissionSetting } from '../../protocol/preferences.ts'
import type { WritableDb } from './database.ts'

/** What stands in for a text that nobody understands; where nothing can, its row goes. */
type Substitute = string | null | undefined

const noFigures = `{"qualityNotices":[],"imageOnlyPages":[],"multiColumnPages":[],"tablePages":[],
  "unitKind":"documentBlocks","unitCount":0,"characterCount":0,"sectionCount":0}`

/** Every column that holds JSON. */
const jsonColumns: readonly (readonly [table: string, column: string, substitute?: Substitute])[] = [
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

interface Words {
  readonly members: readonly string[]
}

/** Columns that hold one of a few words, and would spoil the list that their row stands in. */
const wordColumns: readonly (readonly [table: string, column: string, Words, substitute?: Substitute])[] = [
  ['site_setting', 'camera', BrowserSitePermissionSetting, 'ask'],
  ['site_setting', 'microphone', BrowserSitePermissionSetting, 'ask'],
  ['site_setting', 'location', BrowserSitePermissionSetting, 'ask'],
  ['download', 'state', DownloadState, 'failed'],
  // Its key must reach no other service.
  ['ai_provider', 'protocol', ProviderProtocol],
  ['agent_run', 'status', AgentThreadExecutionStatus, 'failed'],
  ['agent_run', 'stop_reason', AgentThreadModelStopReason, null],
  ['extension_restore', 'state', ExtensionRecoveryState],
  ['extension_restore', 'reason', ExtensionRestoreIssue, null],
  ['learning_notebook', 'language', LearningLanguage, 'en'],
  ['learning_material', 'format', LearningMaterialFormat, 'plainText'],
  ['learning_task', 'status', LearningTaskStatus, 'failed'],
  ['learning_study', 'progress', SectionProgress, 'unstarted'],
  ['learning_submission', 'status', LearningSubmissionStatus, 'failed'],
  ['learning_submission', 'outcome', LearningOutcome, null],
]

/** A single such text would end every statement or answer that it has a part in. Answers how many rows had one. */
export function mendTexts(db: WritableDb): number {
  const mend = (table: string, column: string, isBroken: string, substitute: Substitute) =>
    substitute === undefined
      ? db.run(`DELETE FROM ${table} WHERE ${isBroken}`).changes
      : db.run(`UPDATE ${table} SET ${column} = ? WHERE ${isBroken}`, substitute).changes
  const changes = [
    ...jsonColumns.map(([table, column, substitute]) =>
      mend(table, column, `json_valid(${column}) = 0`, substitute),
    ),
    ...wordColumns.map(([table, column, { members }, substitute]) =>
      mend(table, column, `${column} NOT IN (${members.map((word) => `'${word}'`)})`, substitute),
    ),
  ]
  return changes.reduce((sum, count) => sum + count, 0)
}
