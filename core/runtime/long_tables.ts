/**
 * They grow with every page, chat and lesson: no start waits until all of them are read. That is done behind it, or as
 * soon as an answer fails.
 */
const longTables = new Set([
  'agent_item',
  'agent_run',
  'device_tabs',
  'learning_passage',
  'learning_unit',
  'site_page',
  'sync_record',
  'visit',
  'visit_unsent',
  'visited_address',
])

export type TableLength = 'longTables' | 'otherTables'

export function lengthOf(table: string): TableLength {
  return longTables.has(table) ? 'longTables' : 'otherTables'
}
