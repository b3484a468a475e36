import assert from 'node:assert/strict'
import { test } from 'node:test'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { LogEntry } from '../../protocol/host_channels.ts'
import { AppLog, type LogOutputs } from './app_log.ts'
import { fileNativeRecord } from './native_diagnostics.ts'

function testLog(outputs: Partial<LogOutputs> = {}) {
  const printed: string[] = []
  const entries: LogEntry[] = []
  const log = new AppLog({
    print: (_, line) => void printed.push(line.replace(/^\[[\d:.]+\] /, '')),
    openFiles: async () => {},
    writeFiles: (added) => void entries.push(...added),
    flushFiles: async () => {},
    ...outputs,
  })
  const filed = () =>
    entries.filter(({ file }) => file === 'events').map(({ text }) => JSON.parse(text).message as string)
  return { log, printed, entries, filed }
}

test('errors are kept apart from the rest and carry the environment', () => {
  const { log } = testLog()
  log.setEnvironmentSnapshot(() => ({ foreground: true }))
  log.log('error', 'failed')
  for (let count = 1; count <= 601; count++) log.log('warning', `warning ${count}`)
  const { records } = log.recentRecords
  assert.deepEqual([records.length, records[0]?.message, records[0]?.environment], [600, 'warning 2', {}])
  assert.deepEqual(
    log.recentErrors.records.map(({ message, environment }) => ({ message, environment })),
    [{ message: 'failed', environment: { foreground: true } }],
  )
})

test('a burst of records is one notice to readers', async () => {
  const { log } = testLog()
  const seen: number[] = []
  const stop = log.recentRecords.subscribe(() => seen.push(log.recentRecords.records.length))
  log.log('info', 'one')
  log.log('info', 'two')
  assert.deepEqual(seen, [])
  await nextTurn()
  stop()
  log.log('info', 'three')
  await nextTurn()
  assert.deepEqual(seen, [2])
})

test('records wait for the log files and go there in order', async () => {
  const { log, entries } = testLog()
  log.log('info', 'first')
  log.log('warning', 'second')
  assert.deepEqual(entries, [])
  await log.openLogFiles()
  log.log('error', 'third')
  assert.deepEqual(
    entries.map(({ file, atOnce, text }) => [file, atOnce, /first|second|third/.exec(text)?.[0]]),
    [
      ['events', false, 'first'],
      ['info', false, 'first'],
      ['events', false, 'second'],
      ['info', true, 'second'],
      ['events', true, 'third'],
      ['error', true, 'third'],
    ],
  )
})

test('when too many records wait, the oldest below an error goes, then the oldest error', async () => {
  const { log, filed } = testLog()
  for (let count = 1; count <= 899; count++) log.log('error', `error ${count}`)
  log.log('info', 'newest')
  log.log('error', 'error 900')
  log.log('error', 'error 901')
  await log.openLogFiles()
  const messages = filed()
  assert.deepEqual([messages.length, messages[0], messages.at(-1)], [900, 'error 2', 'error 901'])
})

test('without log files the console goes on alone', async () => {
  const { log, printed, entries } = testLog({ openFiles: () => Promise.reject(new Error('read only')) })
  log.log('info', 'early')
  await log.openLogFiles()
  log.log('info', 'late')
  await log.flush()
  assert.deepEqual(entries, [])
  assert.deepEqual(printed, [
    '[PLOVER] [INFO] early',
    'log_file_output_unavailable fallback=console_only | error: Error: read only',
    '[PLOVER] [INFO] late',
  ])
})

test('nothing that listens or writes can make logging fail', async () => {
  const heard: string[] = []
  const { log, entries } = testLog({
    print: () => {
      throw new Error('no console')
    },
  })
  const listener = ({ message }: { message: string }) => void heard.push(message)
  log.addListener(() => {
    throw new Error('bad listener')
  })
  log.addListener(listener)
  log.addListener(listener)
  await log.openLogFiles()
  log.log('info', 'big', { context: { size: 1n } })
  assert.deepEqual(heard, ['big'])
  assert.deepEqual(
    entries.map(({ file }) => file),
    ['info'],
    'only the journal can’t say it',
  )
})

test('flushes follow each other, also after one that failed', async () => {
  const steps: string[] = []
  const { log } = testLog({
    async flushFiles() {
      steps.push('start')
      await nextTurn()
      steps.push('end')
      throw new Error('disk full')
    },
  })
  await log.openLogFiles()
  await Promise.all([log.flush(), log.flush()])
  assert.deepEqual(steps, ['start', 'end', 'start', 'end'])
})

test('a record keeps the context it was given and names the place of its error', () => {
  const { log } = testLog()
  const context = { tabId: 1 }
  log.log('error', 'failed', { error: new Error('secret words'), context })
  context.tabId = 2
  const [record] = log.recentErrors.records
  assert.deepEqual(record?.context, { tabId: 1 })
  assert.match(record?.stackTrace ?? '', /^ {4}at .*app_log\.test\.ts/)
})

test('records of the host are filed under the names it gives', () => {
  const { log } = testLog()
  const file = (record: Parameters<typeof fileNativeRecord>[1]) => fileNativeRecord(log, record)
  file({ source: ' BASALT ', level: 'WTF', message: 'a', context: { list: [1], none: null, n: 1 } })
  file({ source: 'engine', level: 'verbose', message: 'b', stackTrace: '' })
  file({ level: 'error', message: '' })
  const records = [...log.recentErrors.records, ...log.recentRecords.records]
  assert.deepEqual(
    records.map(({ level, source, message, context }) => ({ level, source, message, context })),
    [
      {
        level: 'fatal',
        source: 'basalt',
        message: 'a',
        context: { nativeSource: ' BASALT ', none: null, n: 1 },
      },
      { level: 'info', source: 'plover', message: 'b', context: undefined },
    ],
  )
})
