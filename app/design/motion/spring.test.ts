import assert from 'node:assert/strict'
import { test } from 'node:test'
import { MotionSimulation, type Spring } from './spring.ts'

const sampled = (spring: Spring, untilMs = 2000) => {
  const simulation = new MotionSimulation(spring)
  const values = Array.from({ length: untilMs }, (_, elapsedMs) => simulation.valueAt(elapsedMs))
  const restsAtMs = values.findIndex((_, elapsedMs) => simulation.isDoneAt(elapsedMs))
  return { simulation, values, restsAtMs }
}

test('a spring starts where and as fast as it is told, and its speed is that of its movement', () => {
  const { simulation } = sampled({ bounce: 0.3, durationMs: 500, start: 0.2, end: 1, velocity: -3 })
  assert.ok(Math.abs(simulation.valueAt(0) - 0.2) < 1e-9)
  assert.ok(Math.abs(simulation.velocityAt(0) + 3) < 1e-9)
  assert.ok(simulation.valueAt(20) < 0.2, 'it first goes on moving away')
  const measured = (simulation.valueAt(100.01) - simulation.valueAt(99.99)) / 0.00002
  assert.ok(Math.abs(simulation.velocityAt(100) - measured) < 1e-3)
})

test('without bounce it arrives with no visible overshoot, and never before 0.6 of its duration', () => {
  const { values, restsAtMs } = sampled({ bounce: 0, durationMs: 300, start: 0 })
  assert.ok(Math.max(...values) < 1.001)
  assert.ok(restsAtMs >= 180)
  assert.equal(values[restsAtMs], 1)
  assert.equal(sampled({ bounce: 0, durationMs: 300, start: 1 }).restsAtMs, 180)
})

test('only with a rest velocity does a fast passage through the end not count as rest', () => {
  const swinging = { bounce: 0.8, durationMs: 300, start: 0 }
  const stopped = sampled(swinging)
  const swung = sampled({ ...swinging, restVelocity: 0.05 })
  assert.ok(stopped.restsAtMs < 400)
  assert.ok(swung.restsAtMs > 800)
})
