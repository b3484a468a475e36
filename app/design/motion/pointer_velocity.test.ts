import assert from 'node:assert/strict'
import { test } from 'node:test'
import { PointerVelocity } from './pointer_velocity.ts'

test('a release has the speed of the last moment, and none after a rest', () => {
  const velocity = new PointerVelocity()
  assert.deepEqual(velocity.at(0), { x: 0, y: 0 })
  velocity.add(500, 0, 0)
  for (const timeMs of [500, 520, 540, 560]) velocity.add(timeMs / 2, timeMs, timeMs)
  assert.deepEqual(velocity.at(565), { x: 500, y: 1000 })
  assert.deepEqual(velocity.at(700), { x: 0, y: 0 })
})
