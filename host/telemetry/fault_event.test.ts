import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type LogDetails, type LogLevel, logRecord } from '../../protocol/log/log_record.ts'
import { faultEvent } from './fault_event.ts'

const release = { appVersion: '1.2.3', buildNumber: '4' }
const faultId = 'a'.repeat(32)

const cases: readonly (readonly [
  message: string,
  details: LogDetails,
  /** Code, stage, type, mechanism, and whether it was handled. */
  expected: readonly [string, string, string, string, boolean],
  level?: LogLevel,
])[] = [
  [
    'repository_action_failed operation=tab.focus',
    { scope: 'RepositorySupport', error: new TypeError('x') },
    ['repository_action_failed', 'RepositorySupport', 'TypeError', 'app_logger', true],
  ],
  ['failed', { scope: 'two words' }, ['app_logger', 'plover', 'ApplicationError', 'app_logger', true]],
  [
    'RangeError',
    { scope: 'PlatformDispatcher', error: new RangeError('x') },
    ['tarn_unhandled', 'PlatformDispatcher', 'RangeError', 'tarn_unhandled', false],
  ],
  [
    'runtime_initialization_failed',
    { scope: 'AppStartup', source: 'basalt', context: { fault_kind: 'panic', fault_id: faultId } },
    ['runtime_initialization_failed', 'AppStartup', 'BasaltPanic', 'basalt_panic', false],
    'fatal',
  ],
  [
    'window_lost isCalm=false',
    { scope: 'Host', source: 'kotlin' },
    ['android_native_crash', 'android_native', 'NativeCrash', 'window_lost', false],
  ],
]
for (const [message, details, expected, level = 'error'] of cases) {
  test(`the report of ${message}`, () => {
    const event = faultEvent(logRecord(level, message, details), release, 'production')
    const [exception] = event.exception.values
    const { type, handled } = exception?.mechanism ?? {}
    assert.deepEqual([event.message.formatted, event.tags.stage, exception?.type, type, handled], expected)
    assert.equal(event.level, level)
    assert.equal(event.release, '1.2.3+4')
    if (details.context) assert.equal(event.event_id, faultId)
  })
}

test('the places of an error and those that the core names are told from the outermost on', () => {
  const framesOf = (details: LogDetails) =>
    faultEvent(logRecord('error', 'x', details), release, 'production').exception.values[0]?.stacktrace
      ?.frames
  const stackTrace =
    '    at inner (isolated-app://abc/main.js:9:69379)\n    at file:///home/ann/v/node_modules/a/b.js:1:2'
  assert.deepEqual(framesOf({ stackTrace }), [
    { filename: 'node_modules/a/b.js', lineno: 1, colno: 2, in_app: false },
    { function: 'inner', filename: 'main.js', lineno: 9, colno: 69379, in_app: true },
  ])
  const frames = [{ instruction_addr: 'core/a.ts:1:2' }, { instruction_addr: 'core/b.ts:3:4' }]
  assert.deepEqual(
    framesOf({ source: 'basalt', context: { fault_kind: 'error', frames } })?.map(({ filename }) => filename),
    ['core/a.ts', 'core/b.ts'],
  )
})
