import assert from 'node:assert/strict'
import { test } from 'node:test'
import { joinedPages, textToRead } from './running_heads.ts'

/** Each line with its height. */
function pageOf(...lines: readonly (readonly [height: number, text: string])[]) {
  return {
    text: lines.map(([, text]) => text).join('\n'),
    lines: lines.map(([height, text]) => ({ height, size: 10, cells: text.split('  '), end: undefined })),
  }
}

test('a sentence goes on over the end of a page, and a heading that begins one stands apart', () => {
  const pages = [
    pageOf(
      [760, 'The Mill'],
      [700, 'The river had been low'],
      [686, 'all summer, and the'],
      [672, 'old mill'],
    ),
    pageOf([760, 'The Mill  2'], [700, 'stood over it'], [686, 'like a'], [672, 'man.']),
    pageOf([740, 'Part Two'], [700, 'Nobody had ground'], [686, 'flour'], [672, 'there.'], [40, '3']),
    pageOf([760, 'The Mill  4'], [700, 'It fell.'], [686, 'So did'], [672, 'the house.']),
  ]
  assert.equal(
    joinedPages(textToRead(pages)),
    `The Mill

The river had been low
all summer, and the
old mill
stood over it
like a
man.

Part Two

Nobody had ground
flour
there.

It fell.
So did
the house.`,
  )
})
