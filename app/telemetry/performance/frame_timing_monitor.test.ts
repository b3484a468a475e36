import assert from 'node:assert/strict'
import { test } from 'node:test'
import { FrameTimingMonitor } from './frame_timing_monitor.ts'

const timing = (startMs: number) => ({ startMs, buildMs: 4, rasterMs: 2, vsyncOverheadMs: 1 })

/** Frames with these intervals, after a first one. */
function monitorWith(...intervals: readonly number[]) {
  const monitor = new FrameTimingMonitor()
  let startMs = 1000
  monitor.add([timing(startMs)])
  for (const interval of intervals) {
    startMs += interval
    monitor.add([timing(startMs)])
  }
  return monitor
}

const steady = Array(20).fill(1000 / 60)

test('frames are counted by their intervals, and slow ones as jank', () => {
  const { averageFps, averageIntervalMs, jankCount, samples, refreshRateHz } = monitorWith(
    ...steady,
    25,
    25.1,
    100,
  ).statistics
  assert.deepEqual([samples.length, jankCount, refreshRateHz], [23, 2, 60])
  assert.ok(averageFps > 50 && averageFps < 60 && averageIntervalMs > 17)
  assert.equal(monitorWith(...Array(20).fill(8.3)).statistics.refreshRateHz, 120)
})

test('a pause begins anew, old frames go, and late reports of earlier ones are left out', () => {
  assert.equal(monitorWith(...steady, 300, 16).statistics.samples.length, 1)
  assert.equal(monitorWith(...Array(30).fill(100)).statistics.samples.length, 21)
  const monitor = monitorWith(...steady)
  monitor.add([timing(1000)])
  assert.equal(monitor.statistics.samples.length, steady.length)
  assert.equal(new FrameTimingMonitor().statistics.averageFps, 0)
})
