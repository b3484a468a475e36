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
import type { Database } from './database.ts'
import { lengthOf, type TableLength } from './long_tables.ts'
import { isStoredValueOf, type Substitute, storedJson } from './stored_json.ts'

/** What SQLite says of a text that is no JSON, as of any statement that fails. */
const sqlError = 1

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

interface MendedTexts {
  readonly rows: number
  /** Tables that have lost something by it that the person may miss. */
  readonly shortened: ReadonlySet<string>
}

/** A single text that nobody understands would end every statement or answer that it has a part in. */
export function mendTexts(db: Database, which: TableLength): MendedTexts {
  const shortened = new Set<string>()
  let rows = 0
  const mend = (
    table: string,
    column: string,
    isBroken: string,
    substitute: Substitute,
    isMissed?: string,
  ) => {
    const sql = `SELECT 1 FROM ${table} WHERE ${isMissed} AND ${isBroken}`
    const misses = isMissed !== undefined && db.get(sql) !== undefined
    const { changes } =
      substitute === undefined
        ? db.run(`DELETE FROM ${table} WHERE ${isBroken}`)
        : db.run(`UPDATE ${table} SET ${column} = ? WHERE ${isBroken}`, substitute)
    rows += changes
    if (misses || (changes > 0 && substitute === undefined)) shortened.add(table)
  }
  for (const { table, column, type, substitute, isMissed } of storedJson) {
    if (lengthOf(table) !== which) continue
    const name = `is_broken_${table}_${column}`
    db.define(name, (stored) => (typeof stored === 'string' && !isStoredValueOf(type, stored) ? 1 : 0))
    mend(table, column, `${name}(${column})`, substitute, isMissed)
  }
  for (const [table, column, { members }, substitute] of wordColumns)
    if (lengthOf(table) === which)
      mend(table, column, `${column} NOT IN (${members.map((word) => `'${word}'`)})`, substitute)
  return { rows, shortened }
}

/** Whether such a text may be the reason. */
export function mayComeFromText(error: unknown): boolean {
  const isMisread = [SyntaxError, TypeError, RangeError].some((kind) => error instanceof kind)
  return isMisread || (error as { errcode?: number } | undefined)?.errcode === sqlError
}
