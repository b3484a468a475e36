import type { KnownElsewhere } from '../rescue/copy_rows.ts'

/** An index holds the address and time of each visit, and the omnibox the latest title of each address. */
export const visitsKnownElsewhere: KnownElsewhere = {
  table: 'visit',
  index: 'visit_by_url',
  rowsFrom(index, rowsOf) {
    const titles = new Map(rowsOf('visited_address').map(({ values: [url, title] }) => [url, title]))
    return index.map(({ values: [url = null, visitedAtMs = null, id = null] }) => ({
      rowId: id as number,
      values: [null, url, titles.get(url) ?? '', visitedAtMs],
    }))
  },
}
