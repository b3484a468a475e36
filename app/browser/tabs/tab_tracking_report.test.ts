import assert from 'node:assert/strict'
import { test } from 'node:test'
import '../../../tests/test_window.ts'
import { trackingProtectionReport } from './tab_tracking_report.ts'

test('a report counts what was blocked by host, or by text where there is none', () => {
  const uris = ['https://b.example/1', 'no address', 'https://a.example:8080/', 'wss://b.example/2']
  const events = uris.map((uri) => ({ uri }))
  const report = trackingProtectionReport({ sourceId: '1', enabled: true, totalBlocked: 12, events })
  assert.deepEqual(report, {
    enabled: true,
    totalBlocked: 12,
    blockedEventCount: 4,
    blockedByHost: new Map([
      ['b.example', 2],
      ['no address', 1],
      ['a.example', 1],
    ]),
  })
})
