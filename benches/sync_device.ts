import { setTimeout as pause } from 'node:timers/promises'
import { testCore } from '../core/runtime/test_core.ts'

/** One sync run in a process of its own, which can be killed. At its end it prints how long small calls had to wait. */
const [folder] = process.argv.slice(2)
const { core, open } = testCore(folder)
await open()
console.log('running')
const waits: number[] = []
let isOver = false
const run = core.sync.runs.run('Desk').then(
  () => {
    isOver = true
  },
  // The server was killed.
  () => process.exit(1),
)
while (!isOver) {
  const asked = performance.now()
  await pause(2)
  waits.push(performance.now() - asked - 2)
}
await run
console.log(`waits ${JSON.stringify(waits)}`)
core.close()
