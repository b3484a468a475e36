import type { Core } from '../../runtime/core.ts'
import type { ReadableDb } from '../../runtime/database.ts'

/** More pages of one site in so short a time no person visits: its script has made their addresses up. */
const mostVisited = 15
const visitedWithinMs = 60_000

/** Whatever stands in it, its site has it already. But a page can lead itself to more than one, and so offer them. */
export function isVisited(core: Pick<Core, 'db'>, address: string): boolean {
  const around = `SELECT count(DISTINCT url) FROM visit AS other
    WHERE other.visited_at_ms BETWEEN visit.visited_at_ms - ?3 AND visit.visited_at_ms + ?3
      AND substr(other.url, 1, length(?2)) = ?2`
  const sql = `SELECT 1 FROM visit WHERE url = ?1 AND (${around}) <= ?4`
  const site = `${URL.parse(address)?.origin}/`
  return core.db().get(sql, address, site, visitedWithinMs, mostVisited) !== undefined
}

export function isVisitedSite(core: Pick<Core, 'db'>, address: string): boolean {
  const sql = 'SELECT 1 FROM visit WHERE substr(url, 1, length(?1)) = ?1 LIMIT 1'
  return core.db().get(sql, `${URL.parse(address)?.origin}/`) !== undefined
}

/** The person has saved it, and no model. */
export function isBookmark(core: Pick<Core, 'db' | 'privateThreads'>, address: string): boolean {
  const db = core.db()
  const conversations = [db, ...core.privateThreads.opened]
  return db
    .all<{ id: string }>('SELECT id FROM bookmark_node WHERE url = ?', address)
    .some(({ id }) => !conversations.some((each) => isByAssistant(each, id)))
}

/** By its id: there are many ways to write an address. */
function isByAssistant(db: ReadableDb, bookmarkId: string): boolean {
  const sql = `SELECT 1 FROM agent_item
    WHERE view ->> '$.operation.kind' = 'bookmarksApply' AND instr(view, 'addBookmark') > 0
      AND instr(tool_output, ?) > 0`
  return db.get(sql, bookmarkId) !== undefined
}
