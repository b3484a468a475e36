import type { ReadableDb } from '../../runtime/database.ts'

/**
 * Where somebody has been, or what the person has saved: whatever stands in it, its site has it already, or no model has
 * put it there.
 */
export function isOfPerson(db: ReadableDb, address: string): boolean {
  // By its id: there are many ways to write an address.
  const byAssistant = `SELECT 1 FROM agent_item
    WHERE view ->> '$.operation.kind' = 'bookmarksApply' AND instr(view, 'addBookmark') > 0
      AND instr(tool_output, bookmark_node.id) > 0`
  const sql = `SELECT 1 WHERE EXISTS (SELECT 1 FROM visit WHERE url = ?1)
    OR EXISTS (SELECT 1 FROM bookmark_node WHERE url = ?1 AND NOT EXISTS (${byAssistant}))`
  return db.get(sql, address) !== undefined
}
