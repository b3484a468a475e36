import assert from 'node:assert/strict'
import { test } from 'node:test'
import { serialTaskChainOf } from './serial_task_chain.ts'

const window = Object.assign(new EventTarget(), { hidden: true })
// The frame that is waited for never comes.
Object.assign(globalThis, { document: window, requestAnimationFrame: () => {} })

test('tasks of one owner never overlap, and unwanted ones are left out', async () => {
  const steps: string[] = []
  const owner = {}
  const chain = (name: string, isCurrent = () => true) =>
    serialTaskChainOf(owner).run({
      isCurrent,
      async run() {
        steps.push(`${name} begins`)
        await Promise.resolve()
        steps.push(`${name} ends`)
        if (name === 'first') throw new Error(name)
        return name
      },
    })
  const results = await Promise.allSettled([
    chain('first'),
    chain('second', () => !steps.includes('first ends')),
    chain('third'),
  ])
  assert.deepEqual(
    results.map((result) => (result.status === 'fulfilled' ? result.value : 'failed')),
    ['failed', undefined, 'third'],
  )
  assert.deepEqual(steps, ['first begins', 'first ends', 'third begins', 'third ends'])
})

test('a window that is hidden while a task waits for its next frame holds nothing up', async () => {
  window.hidden = false
  const task = serialTaskChainOf({}).run({ isCurrent: () => true, run: async () => 'done' })
  await new Promise(setImmediate)
  window.hidden = true
  window.dispatchEvent(new Event('visibilitychange'))
  assert.equal(await task, 'done')
})
