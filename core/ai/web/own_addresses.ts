import type { ReadableDb } from '../../runtime/database.ts'

/** More pages of one site in so short a time no person visits: its script has made their addresses up. */
const mostVisited = 15
const visitedWithinMs = 60_000

/**
 * Where somebody has been, or what the person has saved: whatever stands in it, its site has it already, or no model has
 * put it there.
 */
export function isOfPerson(db: ReadableDb, address: string): boolean {
  // By its id: there are many ways to write an address.
  const byAssistant = `SELECT 1 FROM agent_item
    WHERE view ->> '$.operation.kind' = 'bookmarksApply' AND instr(view, 'addBookmark') > 0
      AND instr(tool_output, bookmark_node.id) > 0`
  const around = `SELECT count(DISTINCT url) FROM visit AS other
    WHERE other.visited_at_ms BETWEEN visit.visited_at_ms - ?3 AND visit.visited_at_ms + ?3
      AND substr(other.url, 1, length(?2)) = ?2`
  const sql = `SELECT 1 WHERE EXISTS (SELECT 1 FROM visit WHERE url = ?1 AND (${around}) <= ?4)
    OR EXISTS (SELECT 1 FROM bookmark_node WHERE url = ?1 AND NOT EXISTS (${byAssistant}))`
  const site = `${URL.parse(address)?.origin}/`
  return db.get(sql, address, site, visitedWithinMs, mostVisited) !== undefined
}
