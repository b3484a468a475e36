import assert from 'node:assert/strict'
import { test } from 'node:test'
import { BrowserError, InitError } from '../../protocol/errors.ts'
import { CommonErrorKind, CoreFault, type NativeFault } from '../../protocol/faults.ts'
import { OperationError } from '../../protocol/wire/wire.ts'
import type { AppLogRecord } from './app_log_record.ts'
import { logErrorText } from './log_error_text.ts'
import { formatConsoleLogLine, formatFileEntry, formatJournalLine, printedLine } from './log_lines.ts'

const timestamp = new Date(2026, 0, 31, 23, 5, 9, 7)
const stackTrace = Array.from({ length: 30 }, (_, index) => `at ${index + 1}`).join('\n')

function record(changes: Partial<AppLogRecord>): AppLogRecord {
  return { timestamp, level: 'warning', source: 'plover', message: 'tab_lost', environment: {}, ...changes }
}

test('a journal line is JSON with what the record has', () => {
  assert.equal(
    formatJournalLine(record({})),
    `{"timestamp":"${timestamp.toISOString()}","level":"WARN","source":"PLOVER","message":"tab_lost"}`,
  )
  const context = {
    tabId: 3,
    apiKey: 'abc',
    reason: 'no file Ann.pdf',
    page: { url: 'https://a.example/b?q=c' },
  }
  const full = record({
    level: 'error',
    source: 'web',
    scope: ' ',
    error: new SyntaxError('"Ann" is not valid JSON'),
    stackTrace,
    context,
  })
  assert.deepEqual(JSON.parse(formatJournalLine(full)), {
    timestamp: timestamp.toISOString(),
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
  const lines = formatFileEntry(record({ scope: ' Tabs ', error: new TypeError('gone'), stackTrace })).split(
    '\n',
  )
  assert.deepEqual(lines.slice(0, 3), [
    '2026-01-31T23:05:09.007 [WARN] [PLOVER] [Tabs] tab_lost',
    '  error: TypeError',
    '  at 1',
  ])
  assert.equal(lines.length, 2 + 24)
  assert.equal(formatFileEntry(record({ scope: ' ' })), '2026-01-31T23:05:09.007 [WARN] [PLOVER] tab_lost')
})

test('the console takes one line for a record', () => {
  const line = formatConsoleLogLine(record({ scope: 'Tabs', message: 'a \r\n\tb' }))
  assert.equal(printedLine(line, undefined), '[23:05:09.007] [PLOVER] [WARN] [Tabs] a b')
  assert.equal(printedLine('a', 'b\n c'), 'a | error: b c')
})

test('an error of the core is told by the reason it gives', () => {
  const fault = (reason?: string): NativeFault => ({
    faultId: '0'.repeat(32),
    kind: 'error',
    file: 'core',
    line: 1,
    target: 'core',
    timestampMs: 0,
    frames: [],
    images: [],
    stackTruncated: false,
    unmappedAddresses: [],
    reason,
    threadId: '1',
    spans: [],
  })
  const kind = CommonErrorKind.of.network({ field0: 'offline' })
  const notFound = (reason?: string) =>
    BrowserError.of.notFound({ entity: 'tab', id: '7', fault: fault(reason) })
  const cases: [error: unknown, text: string | RegExp][] = [
    [new OperationError(CoreFault, { kind, fault: fault('no route') }), 'no route'],
    [InitError.of.common({ field0: { kind, fault: fault() } }), 'CommonErrorKind.network(field0: offline)'],
    [new OperationError(BrowserError, notFound('closed')), 'closed'],
    [new OperationError(BrowserError, notFound()), /^BrowserError\.notFound\(entity: tab, id: 7/],
    [new TypeError('bad'), 'TypeError: bad'],
    [{ code: 7 }, '{"code":7}'],
    [Object.create(null), 'an unprintable object'],
  ]
  for (const [error, text] of cases) {
    if (text instanceof RegExp) assert.match(logErrorText(error), text)
    else assert.equal(logErrorText(error), text)
  }
})
