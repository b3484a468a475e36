import type { ReadableDb } from '../../runtime/database.ts'
import { conversationOf } from '../threads/thread_rows.ts'

/**
 * They had it before the conversation: nothing of that can stand in it. A bookmark that some assistant has made may hold
 * what that one had read.
 */
export function isOfPerson(db: ReadableDb, address: string, thread: number): boolean {
  const byAssistant = `SELECT 1 FROM agent_item
    WHERE view ->> '$.operation.kind' = 'bookmarksApply' AND instr(view, ?2) > 0`
  const sql = `SELECT 1 FROM agent_thread WHERE number = ?1 AND (
    EXISTS (SELECT 1 FROM visit WHERE url = ?2 AND visited_at_ms < agent_thread.created_at_ms)
    OR (EXISTS (SELECT 1 FROM bookmark_node WHERE url = ?2 AND updated_at_ms < agent_thread.created_at_ms)
      AND NOT EXISTS (${byAssistant})))`
  return db.get(sql, conversationOf(db, thread), address) !== undefined
}
