import type { WritableDb } from '../../runtime/database.ts'
import { endRun, type RunEnd } from './runs.ts'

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
  return steps.reduce((sum, sql) => sum + db.run(sql).changes, 0)
}

const isLost = 'thread_number NOT IN (SELECT number FROM agent_thread)'
const steps = [
  `INSERT INTO agent_thread
      (number, id, target, agent_id, title, is_titled, is_listed, revision, created_at_ms, updated_at_ms)
    SELECT thread_number, lower(hex(randomblob(16))), '{"union":"ConversationTarget","tag":"global"}',
      'assistant', '…', 0, 1, max(revision), 0, 0
    FROM agent_item WHERE ${isLost} GROUP BY thread_number`,
  `DELETE FROM agent_run WHERE ${isLost}`,
  'DELETE FROM agent_image WHERE item_id NOT IN (SELECT id FROM agent_item)',
]
