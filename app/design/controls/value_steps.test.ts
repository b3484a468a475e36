import assert from 'node:assert/strict'
import { test } from 'node:test'
import { neighbouringSteps } from './value_steps.ts'

test('a step as good as the value itself is no neighbour of it', () => {
  const steps = [0.8, 1, 1.2]
  assert.deepEqual(neighbouringSteps(1.0005, steps), { below: 0.8, above: 1.2 })
  assert.deepEqual(neighbouringSteps(1.2, steps), { below: 1, above: undefined })
  assert.deepEqual(neighbouringSteps(1.1, steps), { below: 1, above: 1.2 })
})
