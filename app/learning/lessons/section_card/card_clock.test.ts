import assert from 'node:assert/strict'
import { test } from 'node:test'
import { CardClock } from './card_clock.ts'

test('a card’s time goes on where it stopped, and tells the front of the screen from the rest', () => {
  let now = 100
  const wait = (ms: number) => {
    now += ms
  }
  const before = new CardClock(undefined, () => now)
  before.start(true)
  wait(30)
  before.record('selectOption', { id: 1 })
  before.changeForeground(false)
  wait(5)
  before.changeForeground(true)
  before.stop()
  wait(1000)

  now = 7
  const after = new CardClock(before.read(), () => now)
  wait(50)
  after.start(true)
  wait(10)
  after.record('submit', {})
  const { activeMs, backgroundMs, telemetry } = after.read()
  assert.deepEqual([activeMs, backgroundMs], [40, 5])
  assert.deepEqual(
    telemetry.map(({ seq, kind, monotonicMs }) => [seq, kind, monotonicMs]),
    [
      [1, 'selectOption', 30],
      [2, 'pause', 30],
      [3, 'resume', 35],
      [4, 'submit', 45],
    ],
  )
})
