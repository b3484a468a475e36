import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type Finger, TwoFingerPull } from './two_finger_pull.ts'

/** Two fingers, the second one a moment later, then where each has moved. */
function pull(
  moves: readonly (readonly [x: number, y: number, x2: number, y2: number])[],
  { laterMs = 40, third = false } = {},
) {
  const recognizer = new TwoFingerPull()
  const at = (x: number, y: number, id: number): Finger => ({ id, x: 100 + 60 * id + x, y: 200 + y })
  const reports = [
    recognizer.follow('down', [at(0, 0, 0)], 0),
    recognizer.follow('down', [at(0, 0, 0), at(0, 0, 1)], laterMs),
  ]
  for (const [x, y, x2, y2] of moves)
    reports.push(recognizer.follow('move', [at(x, y, 0), at(x2, y2, 1)], 200))
  if (third) reports.push(recognizer.follow('down', [at(0, 90, 0), at(0, 90, 1), at(0, 0, 2)], 200))
  reports.push(recognizer.follow('up', [at(0, 0, 1)], 200), recognizer.follow('up', [], 200))
  return reports.flatMap((each) => (each ? [`${each.phase} ${each.distance}`] : []))
}

test('only two fingers that go down together pull', () => {
  const down = (y: number) => [0, y, 0, y] as const
  assert.deepEqual(pull([down(10), down(20), down(84)]), ['start 20', 'move 84', 'end 84'])
  assert.deepEqual(pull([down(20), down(90)], { third: true }), ['start 20', 'move 90', 'cancel 0'])
  assert.deepEqual(pull([down(20)], { laterMs: 101 }), [])
  assert.deepEqual(pull([[0, 5, 0, -20], down(40)]), [])
  // They part, go sideways, or not clearly down yet.
  assert.deepEqual(pull([[-10, 30, 10, 30], down(40)]), [])
  assert.deepEqual(pull([[19, 30, 19, 30], down(40)]), [])
  assert.deepEqual(
    pull([
      [15, 20, 15, 20],
      [15, 26, 15, 26],
    ]),
    ['start 26', 'end 26'],
  )
})

test('the next pull begins anew, with the speed of its own end', () => {
  const recognizer = new TwoFingerPull()
  const fingers = (y: number): Finger[] => [
    { id: 3, x: 0, y },
    { id: 4, x: 50, y },
  ]
  const swipe = (startMs: number) => {
    recognizer.follow('down', fingers(0), startMs)
    for (let step = 1; step <= 10; step++) recognizer.follow('move', fingers(step * 10), startMs + step * 10)
    return recognizer.follow('up', [], startMs + 100)
  }
  const expected = { phase: 'end', distance: 100, pixelsPerSecond: 1000 }
  assert.deepEqual([swipe(0), swipe(5000)], [expected, expected])
})
