import assert from 'node:assert/strict'
import { test } from 'node:test'
import { moveWindow } from './row_window.ts'

/** Of 1,000 rows of 50 pixels each, of which those from `from` to `to` are built. */
function seeing(from: number, to: number, top: number, bottom: number): string {
  const place = { top: from * 50, bottom: to * 50 }
  const before = { from, to, top: place.top, rowHeight: 50 }
  const after = moveWindow(before, 1000, {
    built: { ...place, count: to - from },
    needed: { top, bottom },
  })
  return `${after.from}-${after.to} at ${after.top}`
}

test('a long list builds what comes into sight, and lets go of what was left far behind', () => {
  const cases = [
    ['scrolled on', seeing(0, 20, -300, 1500), '0-30 at 0'],
    ['scrolled back', seeing(100, 130, 4000, 5800), '80-130 at 4000'],
    ['back at its beginning', seeing(10, 40, -700, 1100), '0-40 at 0'],
    ['far from where it was', seeing(0, 290, 14000, 16000), '280-320 at 14000'],
    ['thrown to another place', seeing(0, 20, 30_000, 32_000), '600-640 at 30000'],
    ['thrown behind its end', seeing(0, 20, 49_500, 52_000), '990-1000 at 49500'],
  ]
  for (const [name, window, wanted] of cases) assert.equal(window, wanted, name)
})
