import assert from 'node:assert/strict'
import { test } from 'node:test'
import { liftedFrame } from './card_frame.ts'
import { FrontDrag, type Side } from './front_drag.ts'
import { gestureProfileOf, liftProgress, opensOverview } from './release_rules.ts'

const phone = { width: 430, height: 930 }
const page = { left: 0, top: 0, width: 430, height: 860, radius: 0 }
const bothSides = new Set<Side>([-1, 1])
const still = { x: 0, y: 0 }

function press(steps: readonly (readonly [x: number, y: number])[], neighbours = bothSides) {
  const drag = new FrontDrag(phone, { frame: page, progress: 0, isInFlight: false })
  const passed = steps.flatMap(([x, y]) => drag.moveBy({ x, y }, neighbours) ?? [])
  return { drag, passed }
}

test('a finger goes up or sideways, whichever it plainly does, and may change its mind', () => {
  const cases: [steps: [number, number][], isSideways: boolean][] = [
    [[[25, -10]], true],
    [[[23, -10]], false],
    [[[30, -30]], false],
    [
      [
        [40, 0],
        [0, -8],
      ],
      true,
    ],
    [
      [
        [40, 0],
        [0, -9],
      ],
      false,
    ],
  ]
  for (const [steps, isSideways] of cases) {
    assert.equal(press(steps).drag.isSideways, isSideways, JSON.stringify(steps))
  }
})

test('64 pixels sideways change the tab, and without a neighbour nothing does', () => {
  const letGo = (steps: [number, number][], neighbours = bothSides) => {
    const { drag, passed } = press(steps, neighbours)
    return [...passed, drag.release(still, neighbours)]
  }
  assert.deepEqual(letGo([[64, 0]]), [-1])
  assert.deepEqual(letGo([[63.9, 0]]), ['back'])
  assert.deepEqual(letGo([[-64, 0]]), [1])
  assert.deepEqual(letGo([[-64, 0]], new Set([-1])), ['back'])
  // In one drag to the next but one: past the middle the neighbour is the tab in front.
  assert.deepEqual(
    letGo([
      [-230, 0],
      [-10, 0],
      [-60, 0],
    ]),
    [1, 1],
  )
  assert.deepEqual(
    letGo([
      [-230, 0],
      [-10, 0],
      [30, 0],
    ]),
    [1, 'back'],
  )
})

test('one swipe after the other goes on in the same direction, though the tab is still coming in', () => {
  const rest = { progress: 0, aside: -300, isSideways: true }
  const drag = new FrontDrag(phone, { frame: page, progress: 0, isInFlight: false, rest })
  drag.moveBy({ x: 100, y: 0 }, bothSides)
  assert.equal(drag.release(still, bothSides), -1)
})

test('a page let go opens the overview when it is far enough, or fast enough', () => {
  const opens = (progress: number, speed: number) =>
    opensOverview(progress, { x: 0, y: speed }, gestureProfileOf(phone))
  const cases: [progress: number, speed: number, opens: boolean][] = [
    [0.5, 0, false],
    [0.5, -880, true],
    [0, -879, false],
    [0.7, 0, true],
    [0.95, 900, false],
    [0.59, -300, false],
  ]
  for (const [progress, speed, expected] of cases)
    assert.equal(opens(progress, speed), expected, `${progress} ${speed}`)
})

test('a lifted page shrinks to half its size, free from the finger, and never leaves at the top', () => {
  const at = (progress: number, aside = 0) =>
    liftedFrame({ progress, aside, from: { ...page, height: 930 }, fromProgress: 0 })
  assert.deepEqual(at(0), { left: 0, top: 0, width: 430, height: 930, radius: 0 })
  assert.deepEqual(at(1, 10), { left: 117.5, top: 173, width: 215, height: 465, radius: 28 })
  assert.equal(at(2).width, 430 / 4)
  assert.equal(liftProgress(1.9, { width: 430, height: 2000 }), 1.45)
})

test('tests of other windows: the shape decides how far a finger goes', () => {
  const distances = [
    [1000, 800],
    [800, 1000],
    [400, 800],
  ].map(([width = 0, height = 0]) => gestureProfileOf({ width, height }).changeDistance)
  assert.deepEqual(distances, [72, 88, 64])
})
