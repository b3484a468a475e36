import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { RunningExtension } from '../../../protocol/extension_runs.ts'
import type { ExtensionRuntime } from '../extension_runtime.ts'
import { alarms } from './alarms.ts'

const minute = 60_000

function testAlarms(kept: Record<string, unknown> = {}) {
  const rung: string[] = []
  const extension = { id: 'a', kept } as unknown as RunningExtension
  let start: (extension: RunningExtension) => void = () => {}
  const family = alarms({
    keep: async (_: unknown, name: string, value: unknown) => {
      kept[name] = value
    },
    tell: (_: string, [alarm]: readonly { name: string }[]) => void rung.push(alarm?.name ?? ''),
    onStarted: (listener: typeof start) => {
      start = listener
    },
    onEnded: () => {},
  } as unknown as ExtensionRuntime)
  const ask = (name: string, ...values: unknown[]) => family[name]?.({ extension, url: '' }, ...values)
  return { rung, kept, ask, start: () => start(extension) }
}

test('alarms ring at their time, again and again, and those that were missed at the next start', async (t) => {
  t.mock.timers.enable({ apis: ['setTimeout', 'Date'], now: 0 })
  const first = testAlarms()
  await first.ask('create', 'soon', { delayInMinutes: 0.01 })
  await first.ask('create', { periodInMinutes: 2 })
  t.mock.timers.tick(minute / 4)
  assert.deepEqual(first.rung, [])
  t.mock.timers.tick(minute / 4)
  assert.deepEqual(first.rung, ['soon'])
  for (let passed = 0; passed < 4; passed++) t.mock.timers.tick(minute)
  assert.deepEqual(first.rung, ['soon', '', ''])

  const later = testAlarms(structuredClone(first.kept))
  t.mock.timers.setTime(24 * 60 * minute)
  later.start()
  t.mock.timers.tick(1)
  assert.deepEqual(later.rung, [''])
  assert.equal(await later.ask('clear', 'soon'), false)
  assert.equal(await later.ask('clearAll'), true)
  t.mock.timers.tick(10 * minute)
  assert.deepEqual([later.rung, later.kept], [[''], { alarms: undefined }])
})
