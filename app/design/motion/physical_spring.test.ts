import assert from 'node:assert/strict'
import { test } from 'node:test'
import { PhysicalSpring } from './physical_spring.ts'

const dampings = { swinging: 10, critical: 2 * Math.sqrt(300), creeping: 60 }

for (const [kind, damping] of Object.entries(dampings)) {
  test(`a ${kind} spring moves as its forces say and comes to rest`, () => {
    const spring = new PhysicalSpring({ mass: 1, stiffness: 300, damping, start: 50, end: 10, velocity: 400 })
    // The same spring in small steps of force and speed.
    let distance = 40
    let velocity = 400
    const stepMs = 0.01
    for (let elapsedMs = 0; elapsedMs < 150; elapsedMs += stepMs) {
      velocity += ((-300 * distance - damping * velocity) * stepMs) / 1000
      distance += (velocity * stepMs) / 1000
    }
    assert.ok(Math.abs(spring.valueAt(150) - 10 - distance) < 0.05)
    assert.ok(Math.abs(spring.velocityAt(150) - velocity) < 1)
    assert.deepEqual([spring.valueAt(0), spring.velocityAt(0)].map(Math.round), [50, 400])
    assert.deepEqual([spring.isDoneAt(3000), spring.valueAt(3000)], [true, 10])
  })
}
