import assert from 'node:assert/strict'
import { test } from 'node:test'
import { HangWatch } from './hang_watch.ts'

test('a page is told to hang after three missed checks, and to respond again; hidden and waiting pages are left alone', async (t) => {
  t.mock.timers.enable({ apis: ['setInterval'] })
  const told: boolean[] = []
  let answer = Promise.withResolvers<void>()
  let isAsking = false
  const watch = new HangWatch({
    ping: () => answer.promise,
    isThere: () => true,
    isAsking: () => isAsking,
    endScript: () => assert.fail('nobody wants to leave it'),
    tell: (isResponding) => told.push(isResponding),
  })
  const pass = (checks: number) => {
    for (let check = 0; check < checks; check++) t.mock.timers.tick(5000)
  }
  watch.follow(true)
  pass(3)
  isAsking = true
  pass(5)
  isAsking = false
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

test('a page that hangs when it is to be left loses its script after a second; the person is told after two, and once', async (t) => {
  t.mock.timers.enable({ apis: ['setInterval', 'setTimeout'] })
  const told: (boolean | 'script ended')[] = []
  let answer = Promise.withResolvers<void>()
  const watch = new HangWatch({
    ping: () => answer.promise,
    isThere: () => true,
    isAsking: () => false,
    endScript: () => told.push('script ended'),
    tell: (isResponding) => told.push(isResponding),
  })
  watch.follow(true)
  const leaving = watch.hurry({ isGoing: true })
  answer.resolve()
  await leaving
  t.mock.timers.tick(2000)
  assert.deepEqual(told, [])

  answer = Promise.withResolvers()
  const leavingAgain = watch.hurry({ isGoing: true })
  t.mock.timers.tick(1000)
  await new Promise(setImmediate)
  assert.deepEqual(told, ['script ended'])
  t.mock.timers.tick(1000)
  await leavingAgain
  t.mock.timers.tick(30_000)
  assert.deepEqual(told, ['script ended', false])
  answer.resolve()
  await new Promise(setImmediate)
  assert.deepEqual(told, ['script ended', false, true])
})
