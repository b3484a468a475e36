import assert from 'node:assert/strict'
import { test } from 'node:test'
import { installTestFrames } from '../motion/test_frames.ts'
import { ScrollCollapseController } from './scroll_collapse.ts'

const frames = installTestFrames()

/** A finger on a page with floating bars. It moves by so many pixels, evenly in the time given. */
function testPage() {
  const bars = new ScrollCollapseController()
  let y = 500
  let nowMs = 0
  const finger = {
    move(distance: number, durationMs = 400) {
      for (let step = 0; step < 10; step++) {
        y += distance / 10
        nowMs += durationMs / 10
        frames.pass(durationMs / 10)
        bars.update(y, nowMs)
      }
      return finger
    },
    lift() {
      bars.end(nowMs)
      return finger
    },
    put() {
      bars.begin(y, nowMs)
      return finger
    },
    /** Once nothing moves any more. */
    rest() {
      frames.pass(3000)
      nowMs += 3000
      return { hidden: bars.isCollapsed, drawn: [bars.collapse.value, bars.stretch.value] }
    },
  }
  return finger
}

const shown = { hidden: false, drawn: [0, 0] }
const hidden = { hidden: true, drawn: [1, 0] }

test('bars go when the finger has moved a whole bar up, and come back for less', () => {
  const page = testPage()
  assert.deepEqual(page.put().move(-44).lift().rest(), shown)
  assert.deepEqual(page.put().move(-47).rest(), hidden)
  assert.deepEqual(page.move(28).rest(), hidden)
  assert.deepEqual(page.move(3).rest(), shown)
})

test('a flick takes the bars along, the same way slowly does not', () => {
  assert.deepEqual(testPage().put().move(-20, 15).lift().rest(), hidden)
  assert.deepEqual(testPage().put().move(-20, 300).lift().rest(), shown)
})

test('a trembling finger does not turn the movement round', () => {
  const page = testPage().put().move(-30)
  for (let time = 0; time < 20; time++) page.move(2, 20).move(-2, 20)
  assert.deepEqual(page.move(-17).rest(), hidden)
})
