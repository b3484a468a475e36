import assert from 'node:assert/strict'
import { test } from 'node:test'
import { GridGeometry } from '../grid_geometry.ts'
import { cardUnder, SeenCards } from './seen_cards.ts'

test('a press shortly after cards have gone means what stood there before them', () => {
  const geometry = new GridGeometry({ width: 430, height: 930 })
  const cards = new SeenCards()
  const show = (tabIds: string, offset: number, nowMs: number) =>
    cards.show({ geometry, tabIds: [...tabIds], offset }, nowMs)
  const { left, top, width } = geometry.cardAt(3)
  const pressAt = (nowMs: number, x: number) => {
    const seen = cards.at(nowMs)
    return seen && cardUnder({ x, y: top + 20 - 50 }, seen)
  }
  show('abcdefgh', 0, 0)
  assert.equal(pressAt(10, left + 20), undefined)
  show('bcdefgh', 50, 1000)
  show('bcdefgh', 0, 1100)
  show('bdefgh', 50, 1200)
  const [picture, cross] = [left + 20, left + width - 20]
  assert.deepEqual(
    [pressAt(1300, picture), pressAt(1300, cross), pressAt(1500, cross), pressAt(1700, cross)],
    [{ tabId: 'd', isCross: false }, { tabId: 'd', isCross: true }, { tabId: 'e', isCross: true }, undefined],
  )
})
