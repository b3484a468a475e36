import assert from 'node:assert/strict'
import { test } from 'node:test'
import { placeAnchoredCard } from './anchored_card_place.ts'

test('the card starts as the pill of its field and ends as a card', () => {
  const field = { left: 100, top: 9, width: 200, height: 30 }
  assert.deepEqual(placeAnchoredCard(field, 600, 0), {
    centre: 200,
    width: 200,
    cornerRadius: 15,
    compaction: 4 / 12,
  })
  assert.deepEqual(placeAnchoredCard(field, 600, 1), {
    centre: 200,
    width: 600,
    cornerRadius: 22,
    compaction: 0,
  })
})
