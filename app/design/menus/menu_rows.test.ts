import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { MenuEntry } from './menu_entry.ts'
import { buildGlassMenuRows } from './menu_rows.ts'

const entry = (id: string): MenuEntry => ({ id, title: id })
const pinned = (id: string): MenuEntry => ({ id, title: id, pinnedToFooter: true })

function summaryOf(content: Parameters<typeof buildGlassMenuRows>[0]) {
  const { rows, footerEntry } = buildGlassMenuRows(content)
  return [rows.map((row) => (row.kind === 'divider' ? '-' : row.id)).join(' '), footerEntry?.id]
}

test('a line divides sections that show rows; only the first pinned entry goes to the footer', () => {
  const sections = [
    { id: 'empty', entries: [] },
    { id: 'first', entries: [entry('share'), entry('find')] },
    { id: 'pinned', entries: [pinned('new tab')] },
    { id: 'last', entries: [entry('settings'), pinned('new window')] },
  ]
  assert.deepEqual(summaryOf({ sections, entries: [entry('unused')] }), ['share find - settings', 'new tab'])
  assert.deepEqual(summaryOf({ sections: [], entries: [entry('rename')] }), ['rename', undefined])
})
