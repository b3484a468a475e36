import assert from 'node:assert/strict'
import { test } from 'node:test'
import { BrowserError, InitError } from '../../protocol/errors.ts'
import { CommonErrorKind, CoreFault } from '../../protocol/faults.ts'
import { logRecord } from '../../protocol/log/log_record.ts'
import { OperationError } from '../../protocol/wire/wire.ts'
import { testFault } from '../../tests/test_fault.ts'
import { consoleLine, printedLine } from './console_line.ts'
import { logErrorText } from './log_error_text.ts'

test('the console takes one line for a record, and hears nothing that an error quotes', () => {
  const timestampMs = new Date(2026, 0, 31, 23, 5, 9, 7).getTime()
  const line = consoleLine({ ...logRecord('warning', 'a \r\n\tb', { scope: 'Tabs' }), timestampMs })
  assert.equal(printedLine(line, undefined), '[23:05:09.007] [PLOVER] [WARN] [Tabs] a b')
  const error = new SyntaxError(`Unexpected token\n 'J', "Jane Doe, "... is not valid JSON`)
  assert.equal(
    printedLine('a', error),
    'a | error: SyntaxError: Unexpected token "…", "…"... is not valid JSON',
  )
  assert.equal(printedLine('a', new Error('Jane Doe')), 'a | error: Error')
})

test('an error of the core is told by the reason it gives', () => {
  const kind = CommonErrorKind.of.network({ field0: 'offline' })
  const notFound = (reason?: string) =>
    BrowserError.of.notFound({ entity: 'tab', id: '7', fault: testFault(reason) })
  const cases: [error: unknown, text: string | RegExp][] = [
    [new OperationError(CoreFault, { kind, fault: testFault('no route') }), 'no route'],
    [
      InitError.of.common({ field0: { kind, fault: testFault() } }),
      'CommonErrorKind.network(field0: offline)',
    ],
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
