import { ConversationTarget } from '../../../protocol/agent_threads.ts'
import type { WritableDb } from '../../runtime/database.ts'
import { titleOfQuestion } from './catalog.ts'
import { endRun, type RunEnd } from './runs.ts'
import { targetKey } from './thread_rows.ts'

/** For an answer that the browser does not wait for. */
export const leftRunEnd: RunEnd = {
  status: 'failed',
  failure: { code: 'lease', message: 'the browser ended in the middle of the answer' },
}

/** Answers that were being written when the browser ended keep what they have, and say so. */
export function endLeftRuns(db: WritableDb): void {
  type Left = { readonly id: string; readonly thread: number; readonly revision: number }
  const left = db.all<Left>(
    `SELECT agent_run.id, number AS thread, agent_thread.revision + 1 AS revision
      FROM agent_run JOIN agent_thread ON number = thread_number WHERE status = 'running'`,
  )
  for (const { id, thread, revision } of left) {
    endRun({ db, thread, revision }, id, leftRunEnd)
    // The window may have heard more than was stored: it reads all of the answer again.
    db.run('UPDATE agent_item SET revision = ? WHERE run_id = ?', revision, id)
    db.run(
      'UPDATE agent_thread SET revision = ?1, removed_at_revision = ?1 WHERE number = ?2',
      revision,
      thread,
    )
  }
}

/** What was said in a thread that is lost gets one to stand in. Answers how many rows it has changed or made. */
export function mendThreads(db: WritableDb): number {
  const lost = db.all<LostThread>(
    `SELECT thread_number AS number, max(revision) AS revision,
        min(CASE WHEN json_valid(view) THEN iif(view ->> 'role' = 'user', position, NULL) END) AS firstQuestion
      FROM agent_item WHERE ${isLost} GROUP BY thread_number`,
  )
  for (const thread of lost) replaceThread(db, thread)
  return steps.reduce((sum, sql) => sum + db.run(sql).changes, lost.length)
}

interface LostThread {
  readonly number: number
  readonly revision: number
  readonly firstQuestion: number | null
}

const isLost = 'thread_number NOT IN (SELECT number FROM agent_thread)'
const steps = [
  `DELETE FROM agent_run WHERE ${isLost}`,
  'DELETE FROM agent_image WHERE item_id NOT IN (SELECT id FROM agent_item)',
]

/** Named and dated by what is left of it. */
function replaceThread(db: WritableDb, { number, revision, firstQuestion }: LostThread): void {
  const title = firstQuestion === null ? '' : titleOfQuestion(db, number, firstQuestion)
  db.run(
    `INSERT INTO agent_thread
        (number, id, target, agent_id, title, is_titled, is_listed, revision, created_at_ms, updated_at_ms)
      SELECT ?1, ?2, ?3, 'assistant', ?4, ?5, 1, ?6,
        coalesce(min(started_at_ms), ?7), coalesce(max(coalesce(finished_at_ms, started_at_ms)), ?7)
      FROM agent_run WHERE thread_number = ?1`,
    number,
    crypto.randomUUID(),
    targetKey(ConversationTarget.of.global()),
    title || '…',
    title ? 1 : 0,
    revision,
    Date.now(),
  )
}
