import assert from 'node:assert/strict'
import { test } from 'node:test'
import '../../../tests/test_window.ts'

const { setAppLocale } = await import('../../l10n/l10n.ts')
const { relativeTimeLabel } = await import('./relative_time.ts')
await setAppLocale('en')

// A Wednesday.
const now = new Date(2026, 10, 18, 20)

test('the longer ago, the less exact, and each label says when it is over', () => {
  const cases: readonly (readonly [then: Date, label: string, changesAt: Date | undefined])[] = [
    [new Date(2026, 10, 18, 21), 'Just now', new Date(2026, 10, 18, 20, 1)],
    [new Date(2026, 10, 18, 19, 59, 1), 'Just now', new Date(2026, 10, 18, 20, 0, 1)],
    [new Date(2026, 10, 18, 19, 58, 59), '1 min ago', new Date(2026, 10, 18, 20, 0, 59)],
    [new Date(2026, 10, 18, 17, 1), '2 hr ago', new Date(2026, 10, 18, 20, 1)],
    [new Date(2026, 10, 18, 12), 'This afternoon', new Date(2026, 10, 19)],
    [new Date(2026, 10, 18, 11, 59), 'This morning', new Date(2026, 10, 19)],
    [new Date(2026, 10, 16), 'Mon', new Date(2026, 10, 23)],
    [new Date(2026, 10, 15, 23), 'Last week', new Date(2026, 10, 23)],
    [new Date(2026, 1, 3), 'February', new Date(2027, 0)],
    [new Date(2025, 10, 18), 'Earlier', undefined],
  ]
  for (const [then, label, changesAt] of cases) {
    assert.deepEqual({ changesAt: undefined, ...relativeTimeLabel(then, now) }, { label, changesAt })
  }
})
