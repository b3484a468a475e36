import assert from 'node:assert/strict'
import { test } from 'node:test'
import { setImmediate as settled } from 'node:timers/promises'
import { FilesOfWish } from './files_of_wish.ts'

for (const { title, isWanted, steps } of [
  {
    title: 'a page that somebody has clicked gets 20 files written ahead',
    isWanted: true,
    steps: [20, 21, 25],
  },
  {
    title: 'a page that nobody has touched gets each after the answer before',
    isWanted: false,
    steps: [1, 2, 25],
  },
])
  test(`${title}; after a "no" all others are asked about together`, async () => {
    const files = new FilesOfWish(1)
    const answers: (() => void)[] = []
    const begun: number[] = []
    for (let at = 0; at < 25; at++)
      void files.offerInTurn(isWanted, (hasBegun) => {
        begun.push(at)
        hasBegun()
        return new Promise<void>((resolve) => answers.push(resolve))
      })
    const counts: number[] = []
    const count = async () => {
      await settled()
      counts.push(begun.length)
    }
    await count()
    answers[0]?.()
    await count()
    files.isDeclined = true
    answers[1]?.()
    await count()
    assert.deepEqual(counts, steps)
    assert.deepEqual(
      begun,
      begun.toSorted((one, other) => one - other),
    )
  })
