import assert from 'node:assert/strict'
import { test } from 'node:test'
import { capsuleMotion } from './capsule_motion.ts'

test('the address goes up with its tab, or makes room for that of the neighbour', () => {
  const windowWidth = 400
  const lifted = capsuleMotion(0, 9, { share: 0, windowWidth })
  assert.deepEqual(lifted.own, { opacity: 0.5, x: 0, y: -3.6, scale: 0.96 })
  assert.equal(lifted.incoming.opacity, 0)
  const half = capsuleMotion(-320, 0, { share: 0.5, windowWidth })
  assert.equal(half.own.x, -180)
  assert.ok(half.incoming.x > 0 && half.incoming.x < 128)
  const arrived = capsuleMotion(-424, 0, { share: 1, windowWidth })
  assert.deepEqual(arrived.incoming, { opacity: 1, x: 0, y: 0, scale: 1 })
  assert.equal(arrived.own.opacity, 0)
})
