import assert from 'node:assert/strict'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { testWindow } from '../../../tests/test_window.ts'
import {
  forgetBlockedTrackers,
  loadPrivacyReportHistory,
  recordBlockedTrackers,
  refreshPrivacyReportOnce,
} from './privacy_report.ts'
import { blockedInLastDay, privacyReportFormat, recordSample } from './privacy_report_history.ts'

const dayMs = 86_400_000
const empty = privacyReportFormat.decode(undefined)

test('a running total adds what it has grown by', () => {
  const first = recordSample(empty, { source: 'a', total: 5 }, 1000)
  assert.equal(recordSample(first, { source: 'a', total: 5 }, 2000), first)
  assert.equal(recordSample(first, { source: 'a', total: 3 }, 2000), first)
  const grown = recordSample(
    recordSample(first, { source: 'a', total: 8 }, 2000),
    { source: 'b', total: 1 },
    2000,
  )
  const quiet = recordSample(grown, { source: 'c', total: 0 }, 3000)
  assert.deepEqual(quiet, {
    sources: new Map([
      ['a', 8],
      ['b', 1],
      ['c', 0],
    ]),
    blocks: new Map([
      [1000, 5],
      [2000, 4],
    ]),
  })
})

test('the last day counts to the millisecond, and older counts go with the next sample', () => {
  const old = recordSample(empty, { source: 'a', total: 5 }, 1000)
  assert.deepEqual([blockedInLastDay(old, 1000 + dayMs), blockedInLastDay(old, 1001 + dayMs)], [5, 0])
  const next = recordSample(old, { source: 'a', total: 6 }, 1001 + dayMs)
  assert.deepEqual([...next.blocks], [[1001 + dayMs, 1]])
})

test('trackers blocked at once all count under one source, and a reader sees those from before it asked', async () => {
  const shown: (number | undefined)[] = []
  const summary = { isActive: () => true, show: (count: number | undefined) => shown.push(count) }
  await refreshPrivacyReportOnce(summary)
  const updates = [1, 2, 3].map(recordBlockedTrackers)
  await Promise.all([refreshPrivacyReportOnce(summary), refreshPrivacyReportOnce(summary)])
  assert.deepEqual(shown, [0, 6])
  await Promise.all(updates)
  const stored = readFileSync(join(testWindow.supportFolder, 'privacyReportHistory.txt'), 'utf8')
  assert.deepEqual(privacyReportFormat.decode(stored), await loadPrivacyReportHistory())
  assert.deepEqual([...privacyReportFormat.decode(stored).sources], [['pages', 6]])

  await forgetBlockedTrackers(Date.now() + 1)
  assert.notEqual((await loadPrivacyReportHistory())?.blocks.size, 0, 'they are older than what was cleared')
  await forgetBlockedTrackers(Number.NEGATIVE_INFINITY)
  await refreshPrivacyReportOnce(summary)
  assert.deepEqual(shown, [0, 6, 0])
})
