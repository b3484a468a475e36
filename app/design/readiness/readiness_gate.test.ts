import assert from 'node:assert/strict'
import { mock, test } from 'node:test'
import { ReadinessGate } from './readiness_gate.ts'

test('a gate waits for what it tracks, also for what came later, but not for failures', async () => {
  const gate = new ReadinessGate()
  const events: string[] = []
  const first = Promise.withResolvers<void>()
  const later = Promise.withResolvers<void>()
  gate.track(first.promise)
  gate.track(Promise.reject(new Error('no such picture')))
  const ready = gate.whenReady().then(() => events.push('ready'))
  gate.track(later.promise)
  events.push('first')
  first.resolve()
  await new Promise(setImmediate)
  events.push('later')
  later.resolve()
  await ready
  assert.deepEqual(events, ['first', 'later', 'ready'])
})

test('work that never ends holds nobody back for longer than three seconds', async (context) => {
  mock.timers.enable({ apis: ['setTimeout'] })
  context.after(() => mock.timers.reset())
  const gate = new ReadinessGate()
  gate.track(new Promise(() => {}))
  let isReady = false
  const ready = gate.whenReady().then(() => {
    isReady = true
  })
  mock.timers.tick(2999)
  await new Promise(setImmediate)
  assert.equal(isReady, false)
  mock.timers.tick(1)
  await ready
})
