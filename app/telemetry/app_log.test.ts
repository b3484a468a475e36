import assert from 'node:assert/strict'
import { test } from 'node:test'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { LogRecord } from '../../protocol/log/log_record.ts'
import { AppLog, type LogOutputs } from './app_log.ts'

function testLog(outputs: Partial<LogOutputs> = {}) {
  const printed: string[] = []
  const filed: LogRecord[] = []
  const log = new AppLog({
    print: (_, line) => void printed.push(line.replace(/^\[[\d:.]+\] /, '')),
    openFiles: async () => {},
    writeFiles: (added) => void filed.push(...added),
    flushFiles: async () => {},
    ...outputs,
  })
  return { log, printed, filed, messages: () => filed.map(({ message }) => message) }
}

test('records wait for the log files and go there in order, errors with how things stood', async () => {
  const { log, filed } = testLog()
  log.setEnvironmentSnapshot(() => ({ foreground: true }))
  log.log('info', 'first')
  log.log('error', 'second')
  assert.deepEqual(filed, [])
  await log.openLogFiles()
  log.log('warning', 'third')
  assert.deepEqual(
    filed.map(({ message, environment }) => [message, environment]),
    [
      ['first', undefined],
      ['second', { foreground: true }],
      ['third', undefined],
    ],
  )
})

test('when too many records wait, the oldest below an error goes, then the oldest error', async () => {
  const { log, messages } = testLog()
  for (let count = 1; count <= 899; count++) log.log('error', `error ${count}`)
  log.log('info', 'newest')
  log.log('error', 'error 900')
  log.log('error', 'error 901')
  await log.openLogFiles()
  const kept = messages()
  assert.deepEqual([kept.length, kept[0], kept.at(-1)], [900, 'error 2', 'error 901'])
})

test('without log files the console goes on alone', async () => {
  const { log, printed, filed } = testLog({ openFiles: () => Promise.reject(new Error('read only')) })
  log.log('info', 'early')
  await log.openLogFiles()
  log.log('info', 'late')
  await log.flush()
  assert.deepEqual(filed, [])
  assert.deepEqual(printed, [
    '[PLOVER] [INFO] early',
    'log_file_output_unavailable fallback=console_only | error: Error',
    '[PLOVER] [INFO] late',
  ])
})

test('no console and no context can make logging fail', async () => {
  const { log, filed } = testLog({
    print: () => {
      throw new Error('no console')
    },
  })
  const context: Record<string, unknown> = { size: 1n }
  await log.openLogFiles()
  log.log('info', 'big', { context })
  context.itself = context
  log.log('info', 'endless', { context })
  assert.deepEqual(
    filed.map(({ message, context }) => [message, context]),
    [
      ['big', '{"size":"1"}'],
      ['endless', undefined],
    ],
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

test('a record names the place of its error', async () => {
  const { log, filed } = testLog()
  await log.openLogFiles()
  log.log('error', 'failed', { error: new Error('secret words') })
  assert.match(filed[0]?.stackTrace ?? '', /^ {4}at .*\(?app\/telemetry\/app_log\.test\.ts:\d+:\d+/)
})
