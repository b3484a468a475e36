import assert from 'node:assert/strict'
import { test } from 'node:test'
import { paragraphsOf } from './plain_paragraphs.ts'

test('lines of print become paragraphs again, and paragraphs stay what they are', () => {
  const print = `A Short Heading
The river had been low all summer, and the old
mill stood over it like a man who has forgot-
ten why he came into the room.
Nobody had ground flour there since the war,
though the wheel still turned.`
  assert.deepEqual(paragraphsOf(print), [
    'A Short Heading',
    'The river had been low all summer, and the old mill stood over it like a man who has forgotten why he came into the room.',
    'Nobody had ground flour there since the war, though the wheel still turned.',
  ])
  assert.deepEqual(paragraphsOf(`${print}\n\n${print}`).length, 6)
  assert.deepEqual(paragraphsOf(`${'河'.repeat(30)}\n${'水'.repeat(30)}\n低。\n`.repeat(3).trim()).length, 3)
  const article = ['Short.', 'x'.repeat(700), 'x'.repeat(90), 'x'.repeat(400), 'x'.repeat(80), 'End']
  assert.deepEqual(paragraphsOf(article.join('\n\n')), article)
  assert.deepEqual(paragraphsOf('A\n\n\nB'), ['A', 'B'])
})
