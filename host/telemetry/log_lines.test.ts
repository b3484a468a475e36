import assert from 'node:assert/strict'
import { test } from 'node:test'
import { logRecord } from '../../protocol/log/log_record.ts'
import { fileEntry, journalLine } from './log_lines.ts'

const stackTrace = Array.from({ length: 30 }, (_, index) => `at ${index + 1}`).join('\n')
const timestampMs = new Date(2026, 0, 31, 23, 5, 9, 7).getTime()

test('a journal line is JSON with what the record has, and without what was read', () => {
  const timestamp = new Date(timestampMs).toISOString()
  assert.equal(
    journalLine({ ...logRecord('warning', 'tab_lost'), timestampMs }),
    `{"timestamp":"${timestamp}","level":"WARN","source":"PLOVER","message":"tab_lost"}`,
  )
  const context = {
    tabId: 3,
    apiKey: 'abc',
    reason: 'no file Ann.pdf',
    page: { url: 'https://a.example/b?q=c' },
  }
  const error = new SyntaxError('"Ann" is not valid JSON')
  const full = logRecord('error', 'tab_lost', { source: 'web', scope: ' ', error, stackTrace, context })
  assert.deepEqual(JSON.parse(journalLine({ ...full, timestampMs })), {
    timestamp,
    level: 'ERROR',
    source: 'WEB',
    message: 'tab_lost',
    scope: ' ',
    error: 'SyntaxError',
    stackTrace: stackTrace.split('\n').slice(0, 24).join('\n'),
    context: { tabId: 3, apiKey: '***', page: { url: 'https://site-1' } },
  })
})

test('the text files say it over several lines', () => {
  const details = { scope: ' Tabs ', error: new TypeError('gone'), stackTrace }
  const lines = fileEntry({ ...logRecord('warning', 'tab_lost', details), timestampMs }).split('\n')
  assert.deepEqual(lines.slice(0, 3), [
    '2026-01-31T23:05:09.007 [WARN] [PLOVER] [Tabs] tab_lost',
    '  error: TypeError',
    '  at 1',
  ])
  assert.equal(lines.length, 2 + 24)
})
