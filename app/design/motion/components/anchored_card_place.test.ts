import assert from 'node:assert/strict'
import { test } from 'node:test'
import { placeAnchoredCard } from './anchored_card_place.ts'

test('the card starts as the pill of its field and opens inside the window', () => {
  const place = (left: number, open: number) => {
    const card = placeAnchoredCard(
      { left, width: 200, height: 30 },
      { openWidth: 600, windowWidth: 1000, open },
    )
    return [left + card.left, card.width, card.cornerRadius]
  }
  assert.deepEqual(place(400, 0), [400, 200, 15])
  assert.deepEqual(place(400, 1), [200, 600, 22])
  assert.deepEqual(place(50, 1), [12, 600, 22])
  assert.deepEqual(place(780, 1), [388, 600, 22])
})
