import { longest } from '../../protocol/page_lengths.ts'
import type { WritableDb } from './database.ts'

const { pageState, storedAddress, text, title } = longest

/** Unlike `length`, `octet_length` reads nothing of a long value, so that every start can look for them. */
const isLong = (column: string, length: number) =>
  `octet_length(${column}) > ${length} AND length(${column}) > ${length}`

const cutTitle = (table: string, length: number) =>
  `UPDATE ${table} SET title = substr(title, 1, ${length}) WHERE ${isLong('title', length)}`
/** Half an address would lead somewhere else, but its site stays. */
const cutAddress = (table: string) =>
  `UPDATE ${table} SET url = substr(url, 1, instr(substr(url, 9), '/') + 8) WHERE ${isLong('url', storedAddress)}`

/** In milliseconds. No calendar goes on after it, and a list with such a day could not be shown. */
const lastDay = 8.64e15

const steps = [
  `DELETE FROM visit WHERE visited_at_ms > ${lastDay}`,
  cutTitle('navigation_entry', title),
  cutAddress('navigation_entry'),
  // People name their bookmarks themselves.
  cutTitle('bookmark_node', text),
  `UPDATE bookmark_node SET url = substr(url, 1, instr(substr(url, 9), '/') + 8)
    WHERE octet_length(url) > ${longest.address}`,
  `DELETE FROM preference WHERE octet_length(value) > ${pageState}`,
  `DELETE FROM tab_page_state WHERE octet_length(state) > ${pageState}`,
  // It names the page.
  `UPDATE tab SET page_state_meta = NULL WHERE octet_length(page_state_meta) > ${storedAddress + text}`,
]

/**
 * No start may depend on how long a stored value is, however it has come there: the window waits for these. Answers how
 * many rows it has changed.
 */
export function mendLongValues(db: WritableDb): number {
  return steps.reduce((sum, sql) => sum + db.run(sql).changes, 0)
}

/** There may be too many visits to look through them at the start. */
export function cutLongVisits(db: WritableDb): void {
  db.run(`DELETE FROM visit WHERE octet_length(url) > ${storedAddress}`)
  db.run(cutTitle('visit', title))
}
