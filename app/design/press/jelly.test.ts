import assert from 'node:assert/strict'
import { test } from 'node:test'
import { jellyFor, pullAlongAxis } from './jelly.ts'

test('a panel follows the finger at first, then lags behind and stretches, but never far', () => {
  assert.deepEqual(pullAlongAxis(5, 12, 100, 0.45), { offset: 5, stretch: 0 })
  const far = pullAlongAxis(-1000, 12, 100, 0.45)
  assert.ok(far.offset < -12 && far.offset > -(7.2 + 18 * 0.55) - 0.001, `offset ${far.offset}`)
  assert.ok(far.stretch > 0 && far.stretch < 0.15, `stretch ${far.stretch}`)
})

test('a side without a limit follows without end', () => {
  assert.deepEqual(pullAlongAxis(-300, 0, 100, 0.45), { offset: -300, stretch: 0 })
})

test('each direction has its own limit, and a stretch narrows the other side', () => {
  const profile = {
    maxUp: 0,
    maxDown: 6,
    maxLeft: 0,
    maxRight: 6,
    stretchShare: 0.45,
    springResponse: 0.35,
    springBounce: 0.35,
    releaseVelocityFactor: 1,
  }
  const size = { width: 50, height: 50 }
  assert.deepEqual(jellyFor(-40, -20, size, profile), { translate: '-40px -20px', scale: '1 1' })
  const [width = 0, height = 0] = jellyFor(40, 0, size, profile).scale.split(' ').map(Number)
  assert.ok(Math.abs(1 - height - 0.65 * (width - 1)) < 1e-9 && width > 1, `${width} ${height}`)
})
