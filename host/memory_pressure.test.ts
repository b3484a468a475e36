import assert from 'node:assert/strict'
import { test } from 'node:test'
import { memoryPressureOf } from './memory_pressure.ts'

test('memory is short below 15 percent, and critically so below 7', () => {
  const shares = [1, 0.15, 0.149, 0.07, 0.069, 0]
  assert.deepEqual(shares.map(memoryPressureOf), [
    undefined,
    undefined,
    'moderate',
    'moderate',
    'critical',
    'critical',
  ])
})
