import assert from 'node:assert/strict'
import { test } from 'node:test'
import { serialTaskChainOf } from './serial_task_chain.ts'

Object.assign(globalThis, { document: { hidden: true } })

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
