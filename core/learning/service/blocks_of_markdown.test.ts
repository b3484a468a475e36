import assert from 'node:assert/strict'
import { test } from 'node:test'
import { blocksOfMarkdown, openingOf } from './blocks_of_markdown.ts'

test('beside its source a text has its numbers and lines, but no marks', () => {
  const text =
    '3. **One**\n4. Two\n   - more\n\nRoses are red,  \nviolets are blue.\n\n| a |\n| - |\n| b<br>c |'
  const words = blocksOfMarkdown(text).map((block) =>
    block.tag === 'table' ? block.rows : 'text' in block && block.text,
  )
  assert.deepEqual(words, [
    '3. One',
    '4. Two',
    '• more',
    'Roses are red,  \nviolets are blue.',
    [['a'], ['b\nc']],
  ])
  assert.equal(openingOf(text), 'One')
})
