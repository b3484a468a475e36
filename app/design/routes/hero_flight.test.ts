import assert from 'node:assert/strict'
import { test } from 'node:test'
import { closingMoment, openingMoment } from './hero_flight.ts'
import { type HeroFrame, plainShape } from './hero_shapes.ts'

const page: HeroFrame = { ...plainShape, left: 0, top: 0, width: 400, height: 800 }
const card: HeroFrame = {
  left: 20,
  top: 300,
  width: 100,
  height: 150,
  radius: 16,
  shadowBlur: 8,
  shadowOffset: 4,
  shadowOpacity: 0.1,
}
const way = { source: card, page }

/** Where a point of the page is seen in the window. */
const seenAt = ({ frame, transform }: ReturnType<typeof openingMoment>, x: number, y: number) =>
  [frame.left + transform.x + x * transform.scale, frame.top + transform.y + y * transform.scale].map(
    Math.round,
  )

test('a page begins in its shape and ends as the whole page, and goes back the same', () => {
  assert.deepEqual([openingMoment(0, way).frame, openingMoment(1, way).frame], [card, page])
  assert.deepEqual([closingMoment(1, way).frame, closingMoment(0, way).frame], [page, card])
  for (const moment of [openingMoment(1, way), closingMoment(1, way)]) {
    assert.deepEqual(seenAt(moment, 400, 800), [400, 800])
    assert.deepEqual([moment.pageOpacity, moment.contentOpacity], [1, 0])
  }
  assert.deepEqual([openingMoment(0, way).contentOpacity, closingMoment(0, way).contentOpacity], [1, 1])
})

test('on the way back the page stands still while it is cut to the proportions of its shape', () => {
  const cut = closingMoment(0.8, way)
  assert.deepEqual([cut.frame.width, cut.frame.height], [400, 600])
  assert.deepEqual(seenAt(cut, 10, 10), [10, 10])
  // From there on it only shrinks, without a jump.
  assert.deepEqual(seenAt(closingMoment(0.7999, way), 10, 10), [10, 10])
  const { frame } = closingMoment(0.4, way)
  assert.equal((frame.height / frame.width).toFixed(6), '1.500000')
})

test('a page that is caught goes on from where it was', () => {
  const caught = { ...closingMoment(0.5, way), progress: 0.5 }
  const turned = openingMoment(0.5, way, caught)
  assert.deepEqual([turned.frame, seenAt(turned, 10, 10)], [caught.frame, seenAt(caught, 10, 10)])
  assert.deepEqual(openingMoment(1, way, caught).frame, page)
  assert.deepEqual(closingMoment(0.5, way, caught).frame, caught.frame)
  assert.deepEqual(closingMoment(0, way, caught).frame, card)
})

test('a page whose shape has gone fades', () => {
  const gone = { source: undefined, page }
  assert.deepEqual([openingMoment(0.3, gone).pageOpacity, closingMoment(0.25, gone).pageOpacity], [0.3, 0.25])
  assert.equal(closingMoment(0.25, gone).frame, page)
})
