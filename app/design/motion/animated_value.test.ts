import assert from 'node:assert/strict'
import { test } from 'node:test'
import { AnimatedValue } from './animated_value.ts'
import { linear } from './curves.ts'
import { onEachFrame } from './frame_loop.ts'
import { installTestFrames } from './test_frames.ts'

const frames = installTestFrames()

test('a movement counts as finished only when it arrived', async () => {
  const position = new AnimatedValue(0)
  const opened = position.animateTo(1, { durationMs: 200, curve: linear })
  frames.pass(100)
  assert.ok(Math.abs(position.value - 0.5) < 1e-6)

  const closed = position.animateTo(0, { durationMs: 200, curve: linear })
  assert.equal(await opened, false)
  frames.pass(200)
  assert.equal(await closed, true)
  assert.deepEqual([position.value, position.isAnimating], [0, false])

  const caught = position.springTo(1, { bounce: 0.2, durationMs: 400 })
  frames.pass(50)
  position.set(0.3)
  assert.equal(await caught, false)
  frames.pass(500)
  assert.equal(position.value, 0.3)
})

test('a movement without duration is there at once', async () => {
  const position = new AnimatedValue(0)
  const moved = position.animateTo(1, { durationMs: 0 })
  assert.equal(position.value, 1)
  assert.equal(await moved, true)
})

test('a spring takes over the speed of the movement it interrupts', () => {
  const position = new AnimatedValue(0)
  position.animateTo(100, { durationMs: 200, curve: linear })
  frames.pass(100)
  position.springTo(0, { bounce: 0, durationMs: 400 })
  frames.pass(17)
  assert.ok(position.value > 50, 'it first goes on in its old direction')
})

test('an overshoot ends at the bounds', () => {
  const seen: number[] = []
  const position = new AnimatedValue(0, { lowerBound: -0.2, upperBound: 1.1 })
  position.subscribe((value) => seen.push(value))
  position.springTo(1, { bounce: 0.9, durationMs: 300 })
  frames.pass(2000)
  assert.equal(Math.max(...seen), 1.1)
  assert.equal(position.value, 1)
})

test('with reduced motion the end is reached at once, also in the middle of a movement', async () => {
  const dataset: { reduceMotion?: string } = {}
  Object.assign(globalThis, { document: { documentElement: { dataset } } })
  const position = new AnimatedValue(0)
  const moved = position.animateTo(1, { durationMs: 10_000 })
  frames.pass(50)
  dataset.reduceMotion = ''
  frames.pass(17)
  assert.equal(position.value, 1)
  assert.equal(await moved, true)

  const sprung = position.springTo(3, { bounce: 0.5, durationMs: 400 })
  assert.equal(position.value, 3)
  assert.equal(await sprung, true)
  Object.assign(globalThis, { document: undefined })
})

test('a window that was busy when a movement started does not skip its beginning', () => {
  const steps: number[] = []
  const leave = onEachFrame((sinceLastFrameMs) => steps.push(Math.round(sinceLastFrameMs)))
  frames.skip(300)
  frames.skip(20)
  leave()
  frames.pass(50)
  assert.deepEqual(steps, [17, 20])
})

test('a hidden window gets no frames, yet movements in it end', async () => {
  Object.assign(globalThis, { document: { hidden: true, documentElement: { dataset: {} } } })
  assert.equal(await new AnimatedValue(0).animateTo(1, { durationMs: 30 }), true)
  Object.assign(globalThis, { document: undefined })
})
