import assert from 'node:assert/strict'
import { test } from 'node:test'
import { HangWatch } from './hang_watch.ts'

test('a page is told to hang after three missed checks, and to respond again; hidden and waiting pages are left alone', async (t) => {
  t.mock.timers.enable({ apis: ['setInterval'] })
  const told: boolean[] = []
  let answer = Promise.withResolvers<void>()
  let isExcused = false
  const watch = new HangWatch({
    ping: () => answer.promise,
    isExcused: () => isExcused,
    tell: (isResponding) => told.push(isResponding),
  })
  const pass = (checks: number) => {
    for (let check = 0; check < checks; check++) t.mock.timers.tick(5000)
  }
  watch.follow(true)
  pass(3)
  isExcused = true
  pass(5)
  isExcused = false
  pass(2)
  assert.deepEqual(told, [])
  pass(1)
  assert.deepEqual(told, [false])
  answer.resolve()
  await new Promise(setImmediate)
  assert.deepEqual(told, [false, true])

  answer = Promise.withResolvers()
  watch.follow(false)
  pass(10)
  assert.deepEqual(told, [false, true])
})
