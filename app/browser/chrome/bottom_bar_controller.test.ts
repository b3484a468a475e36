import assert from 'node:assert/strict'
import { test } from 'node:test'
import { installTestFrames } from '../../design/motion/test_frames.ts'
import { BottomBarController } from './bottom_bar_controller.ts'

const frames = installTestFrames()
const frameMs = 16

/** Drags a page, one step a frame; the answer lets go and waits until the bar rests. */
function drag(bar: BottomBarController, steps: readonly (readonly [x: number, y: number])[], fromMs = 0) {
  let [x, y, timeMs] = [200, 600, fromMs]
  bar.press(1, x, y, timeMs)
  for (const [across, along] of steps) {
    timeMs += frameMs
    x -= across
    y -= along
    bar.move(1, x, y, timeMs)
  }
  return (restMs = 300) => {
    bar.lift(1, timeMs + restMs)
    frames.pass(2000)
    return bar.state.phase
  }
}

/** A slow finger, so that only the distance counts. */
const slowly = (distance: number) =>
  Array.from({ length: Math.abs(distance) / 2 }, () => [0, 2 * Math.sign(distance)] as const)

test('reading on makes the bar small, and going back brings it again', () => {
  const bar = new BottomBarController()
  assert.equal(drag(bar, slowly(60))(), 'expanded')
  assert.equal(drag(bar, slowly(120))(), 'minimized')
  assert.equal(drag(bar, slowly(-40))(), 'minimized')
  assert.equal(drag(bar, slowly(-240))(), 'expanded')
  // A quick throw needs less.
  assert.equal(
    drag(
      bar,
      [
        [0, 20],
        [0, 20],
        [0, 20],
      ],
      100_000,
    )(10),
    'minimized',
  )
})

test('whoever reads on in small steps does not need the bar either', () => {
  const bar = new BottomBarController()
  const phases = [0, 1, 2, 3].map((turn) => drag(bar, slowly(50), turn * 1500)())
  assert.deepEqual(phases, ['expanded', 'expanded', 'expanded', 'minimized'])
})

test('sideways movement and a second finger change nothing', () => {
  const bar = new BottomBarController()
  drag(
    bar,
    Array.from({ length: 80 }, () => [4, 2]),
  )
  assert.equal(bar.state.minimizedByScroll, false)
  bar.settle('expanded', 'instant')
  bar.press(2, 0, 0, 0)
  bar.move(1, 0, -500, 20)
  assert.equal(bar.progress.value, 0)
})

test('a wheel counts as let go when it rests', async () => {
  const bar = new BottomBarController()
  for (let turn = 0; turn < 6; turn++) bar.turnWheel(0, 40, turn * 40)
  assert.equal(bar.state.minimizedByScroll, true)
  assert.equal(bar.state.isDragging, true)
  await new Promise((resolve) => setTimeout(resolve, 150))
  frames.pass(2000)
  assert.deepEqual([bar.state.isDragging, bar.state.phase], [false, 'minimized'])
})

test('who needs the place of the bar gives it back once', () => {
  const bar = new BottomBarController()
  const [one, other] = [bar.suppress('bar'), bar.suppress('controls')]
  assert.deepEqual([...bar.state.suppressions], ['bar', 'controls'])
  one()
  one()
  assert.deepEqual([...bar.state.suppressions], ['controls'])
  other()
  bar.settle('minimized', 'instant')
  bar.settle('expanded', 'popIn')
  frames.pass(2000)
  assert.equal(bar.state.phase, 'expanded')
})
