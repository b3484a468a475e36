import assert from 'node:assert/strict'
import { test } from 'node:test'
import { withoutRunningHeads } from './running_heads.ts'

test('a sentence goes on over the end of a page, and what begins each page anew stays', () => {
  const body = 'The river had been low\nall summer, and the\n4\nold mill stood over'
  const pages = ['Task 1', 'Task 2', 'Task 3', 'it like a man.'].map((first, at) => ({
    text: `The Mill\n${first}\n${body}\nJohn Reed ${at + 7}`,
    heights: [760, 700, 686, 672, 658, 644, 40],
  }))
  assert.deepEqual(withoutRunningHeads(pages), [
    `The Mill\nTask 1\n${body}`,
    `Task 2\n${body}`,
    `Task 3\n${body}`,
    `it like a man.\n${body}`,
  ])
  // Two may say the same by chance.
  const two = pages.slice(0, 2)
  assert.deepEqual(
    withoutRunningHeads(two),
    two.map(({ text }) => text),
  )
})
