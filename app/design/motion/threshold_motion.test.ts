import assert from 'node:assert/strict'
import { test } from 'node:test'
import { linear } from './curves.ts'
import { installTestFrames } from './test_frames.ts'
import { createTwoStateSpringMotion, ThresholdMotionController } from './threshold_motion.ts'

const frames = installTestFrames()
const timed = { bounce: 0, curve: linear, durationMs: 100 }
const neighbours = { '0 -> 1': timed, '1 -> 0': timed, '1 -> 2': timed, '2 -> 1': timed }

const threeStates = (initialIndex = 0) =>
  new ThresholdMotionController({
    targetValues: [0, 0.5, 1],
    thresholds: [0.3, 0.7],
    transitions: neighbours,
    initialIndex,
  })

test('a gesture value moves on to the neighbour whose threshold it reaches', () => {
  const cases = [
    { from: 0, value: 0.29, to: 0 },
    { from: 0, value: 0.3, to: 1 },
    { from: 1, value: 0.3, to: 0 },
    { from: 1, value: 0.5, to: 1 },
    { from: 1, value: 0.95, to: 2 },
    { from: 2, value: 0.7, to: 1 },
  ]
  for (const { from, value, to } of cases) {
    const motion = threeStates(from)
    motion.jumpTo(value)
    assert.equal(motion.currentIndex, to, `${value} from state ${from}`)
  }
})

test('a fast gesture passes the states one after the other', () => {
  const motion = threeStates()
  motion.jumpTo(1)
  frames.pass(50)
  assert.deepEqual([motion.currentIndex, motion.inTransition], [1, true])
  frames.pass(60)
  assert.equal(motion.currentIndex, 2)
  frames.pass(100)
  assert.deepEqual([motion.value, motion.inTransition], [1, false])
})

test('a surface closed by a tap stays closed, whatever the gesture before it said', () => {
  const motion = threeStates()
  motion.jumpTo(0.6)
  frames.pass(200)
  motion.settleTo(0)
  frames.pass(1000)
  assert.deepEqual([motion.currentIndex, motion.value], [0, 0])

  motion.jumpTo(1)
  motion.settleTo(1)
  frames.pass(1000)
  assert.deepEqual([motion.currentIndex, motion.value], [1, 0.5])
})

test('a transition replaced on its way starts where the value is, and listeners hear both ends', () => {
  const motion = createTwoStateSpringMotion({
    startValue: 0.6,
    threshold: 0.6,
    forwardDurationMs: 300,
    reverseDurationMs: 240,
    forwardBounce: 0.26,
  })
  assert.deepEqual([motion.currentIndex, motion.value], [1, 1])
  const heard: [number, boolean][] = []
  motion.subscribe((value) => heard.push([value, motion.inTransition]))
  motion.settleTo(0)
  frames.pass(100)
  const turnedAt = motion.value
  motion.settleTo(1)
  assert.equal(motion.value, turnedAt)
  frames.pass(2000)
  assert.deepEqual(heard[0], [1, true])
  assert.deepEqual(heard.at(-1), [1, false])
  assert.ok(
    heard.some(([value]) => value > 1),
    'the spring overshoots',
  )
})

test('what cannot work is refused when it is made', () => {
  const curved = (curve: () => number, bounce: number) => ({
    ...neighbours,
    '0 -> 1': { ...timed, curve, bounce },
  })
  const cases: [Partial<ConstructorParameters<typeof ThresholdMotionController>[0]>, RegExp][] = [
    [{ targetValues: [1] }, /At least two target values/],
    [{ thresholds: [0.5, 0.7] }, /Threshold count must equal/],
    [{ initialIndex: 2 }, /initialIndex/],
    [{ lowerBound: 2 }, /lowerBound < upperBound/],
    [{ targetValues: [0, 1.5] }, /within animation bounds/],
    [{ targetValues: [1, 0] }, /strictly increasing/],
    [{ thresholds: [1] }, /sit between adjacent/],
    [{ transitions: { '0 -> 1': timed } }, /Missing threshold motion transition 1 -> 0\./],
    [{ transitions: { ...neighbours, '0 -> 1': { ...timed, durationMs: 0 } } }, /duration must be greater/],
    [{ transitions: { ...neighbours, '0 -> 1': { ...timed, bounce: 1 } } }, /bounce must be finite/],
    [{ transitions: curved(() => 0.5, 0) }, /f\(0\) = 0/],
  ]
  const valid = { thresholds: [0.5], transitions: neighbours }
  for (const [wrong, failure] of cases) {
    assert.throws(() => new ThresholdMotionController({ ...valid, ...wrong }), failure)
  }
  assert.ok(new ThresholdMotionController({ ...valid, transitions: curved(() => 0.5, 0.99) }))
})

test('a refused call changes nothing', () => {
  const motion = threeStates()
  assert.throws(() => motion.jumpTo(1.0001), /normalized to \[0, 1\]/)
  assert.throws(() => motion.jumpTo(Number.NaN), /normalized to \[0, 1\]/)
  assert.throws(() => motion.jumpTo(0.5, Number.POSITIVE_INFINITY), /velocity must be finite/)
  assert.throws(() => motion.settleTo(2), /only settles across adjacent states/)
  assert.throws(() => motion.settleTo(-1), /not in 0\.\.2/)
  frames.pass(500)
  assert.deepEqual([motion.currentIndex, motion.value, motion.inTransition], [0, 0, false])
  motion.dispose()
  assert.throws(() => motion.settleTo(1), /has been disposed/)
  assert.throws(() => motion.jumpTo(0.5), /has been disposed/)
})
