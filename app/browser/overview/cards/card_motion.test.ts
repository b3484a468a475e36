import assert from 'node:assert/strict'
import { test } from 'node:test'
import { installTestFrames } from '../../../design/motion/test_frames.ts'
import { CardMotion } from './card_motion.ts'

const frames = installTestFrames()

/** A card 100 pixels wide at the left edge of a window of 400. */
function testCard({ canLeave = true, isNew = false } = {}) {
  const news: string[] = []
  const card = new CardMotion(
    {
      measure: () => ({ left: 24, width: 100, windowWidth: 400 }),
      canLeave: () => canLeave,
      onHeldBack: () => news.push('held back'),
      onThrown: () => news.push('thrown'),
      onGone: () => news.push('gone'),
      onMoving: (isMoving) => news.push(isMoving ? 'moves' : 'rests'),
    },
    { isNew },
  )
  const drag = (pixels: number) => {
    card.startDrag()
    card.dragBy(pixels)
  }
  return { card, news, drag }
}

test('a card that is let go near its place returns to it', () => {
  for (const pixels of [31, -31]) {
    const { card, news, drag } = testCard()
    drag(pixels)
    card.release(900)
    frames.pass(1000)
    assert.deepEqual([card.offset.value, news], [0, ['moves', 'rests']])
  }
})

test('a card leaves when it is moved by a third of its width, or thrown', () => {
  const cases = [
    { pixels: 32, speed: 0, direction: 1 },
    { pixels: -32, speed: 500, direction: -1 },
    { pixels: 5, speed: 920, direction: 1 },
  ]
  for (const { pixels, speed, direction } of cases) {
    const { card, news, drag } = testCard()
    drag(pixels)
    card.release(speed)
    assert.deepEqual(news, ['moves', 'thrown'])
    frames.pass(1000)
    assert.deepEqual(news, ['moves', 'thrown', 'rests', 'gone'])
    assert.equal(Math.sign(card.offset.value), direction)
    drag(-50)
    assert.equal(news.length, 4, 'it can not be caught any more')
  }
})

test('a card whose page holds something unsaved resists, returns, and says that it was thrown', () => {
  const { card, news, drag } = testCard({ canLeave: false })
  drag(300)
  assert.equal(Math.round(card.offset.value), 55)
  card.release(3000)
  frames.pass(1000)
  assert.deepEqual([card.offset.value, news], [0, ['moves', 'held back', 'rests']])
})

test('a card that returns can be caught on its way', () => {
  const { card, news, drag } = testCard()
  drag(30)
  card.release(0)
  frames.pass(50)
  const caughtAt = card.offset.value
  drag(20)
  assert.equal(card.offset.value, caughtAt + 20)
  card.cancel()
  frames.pass(1000)
  assert.deepEqual([card.offset.value, news.at(-1)], [0, 'rests'])
})

test('a new card arrives, leaves once however often it is told to, and comes back', async () => {
  const { card } = testCard({ isNew: true })
  card.arrive()
  frames.pass(240)
  assert.equal(card.entrance.value, 1)
  const leaving = card.leave()
  assert.equal(card.leave(), leaving)
  frames.pass(240)
  assert.deepEqual([await leaving, card.exit.value, card.canMove], [true, 1, false])
  card.comeBack()
  frames.pass(240)
  assert.deepEqual([card.exit.value, card.entrance.value, card.canMove], [0, 1, true])
})
