import assert from 'node:assert/strict'
import { readFileSync } from 'node:fs'
import { performance } from 'node:perf_hooks'
import { test } from 'node:test'
import { setTimeout as pause } from 'node:timers/promises'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { returnUnusedMemory } from './unused_memory.ts'

const usedMegabytes = () =>
  Number(/VmRSS:\s+(\d+)/.exec(readFileSync('/proc/self/status', 'utf8'))?.[1]) / 1024

test('memory that is no longer used goes back to the system, without a word in the terminal', {
  skip: process.platform !== 'linux',
}, async (t) => {
  setFlagsFromString('--expose_gc')
  const collect: () => void = runInNewContext('gc')
  const warnings: Error[] = []
  process.on('warning', (warning) => warnings.push(warning))

  const pieces = Array.from({ length: 60_000 }, () => new Uint8Array(1000).fill(1))
  // The last one is still used, so the library keeps the room before it.
  pieces.splice(0, pieces.length - 1)
  collect()
  const before = usedMegabytes()
  t.mock.timers.enable({ apis: ['setInterval'] })
  const end = returnUnusedMemory()
  const goneMegabytes = () => before - usedMegabytes()
  // The engine of scripts frees them beside us, and on a busy machine only later.
  for (let tries = 0; tries < 200 && goneMegabytes() < 30; tries++) {
    t.mock.timers.tick(60_000)
    await pause(20)
  }
  assert.ok(goneMegabytes() > 30, `${goneMegabytes()} MB of 60 have gone`)
  end()
  await new Promise(setImmediate)
  assert.deepEqual(warnings, [])
  assert.equal(pieces[0]?.[0], 1)
})

test('a thread gives back when it comes to rest, and not again until it has worked', (t) => {
  t.mock.timers.enable({ apis: ['setInterval'] })
  let active = 0
  t.mock.method(performance, 'eventLoopUtilization', () => ({ active }))
  const forget = t.mock.fn()
  const end = returnUnusedMemory(forget)
  const times = [500, 1000, 1010, 1020, 1500, 1505].map((workedMs) => {
    active = workedMs
    t.mock.timers.tick(10_000)
    return forget.mock.callCount()
  })
  assert.deepEqual(times, [0, 0, 1, 1, 1, 2])
  end()
})
