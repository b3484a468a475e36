import { isOnSites } from '../../../protocol/agent_sites.ts'
import type { ReadableDb } from '../../runtime/database.ts'
import { conversationOf } from '../threads/thread_rows.ts'
import { knownAddresses, plainAddress } from '../web/known_addresses.ts'

/** `ask`: the person decides. */
export type OpeningRule = 'yes' | 'ask' | 'no'

/**
 * Whether a run may lead a tab to an address. One that a model has put together could carry away what it has read, so
 * it has to be known letter by letter, or to be no more than a site.
 */
export function mayOpen(
  db: ReadableDb,
  address: string,
  { thread, sites }: { readonly thread: number; readonly sites: readonly string[] },
): OpeningRule {
  const plain = plainAddress(address)
  if (plain === undefined) return 'no'
  if (isOnSites(plain, sites)) return 'yes'
  const source = knownAddresses(db, thread).get(plain)
  if (source === 'person' || source === 'search' || isOfPerson(db, plain, thread)) return 'yes'
  const { pathname, search } = new URL(plain)
  return source === 'page' || (pathname === '/' && search === '') ? 'ask' : 'no'
}

/**
 * They had it before the conversation: nothing of that can stand in it. A bookmark that some assistant has made may hold
 * what that one had read.
 */
function isOfPerson(db: ReadableDb, address: string, thread: number): boolean {
  const byAssistant = `SELECT 1 FROM agent_item
    WHERE view ->> '$.operation.kind' = 'bookmarksApply' AND instr(view, ?2) > 0`
  const sql = `SELECT 1 FROM agent_thread WHERE number = ?1 AND (
    EXISTS (SELECT 1 FROM visit WHERE url = ?2 AND visited_at_ms < agent_thread.created_at_ms)
    OR (EXISTS (SELECT 1 FROM bookmark_node WHERE url = ?2 AND updated_at_ms < agent_thread.created_at_ms)
      AND NOT EXISTS (${byAssistant})))`
  return db.get(sql, conversationOf(db, thread), address) !== undefined
}
