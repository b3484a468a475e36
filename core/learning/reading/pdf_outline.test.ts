/*
 * Hands headedBy small outlines and blocks, and compares the level and text of what comes back. An
 * entry is looked for by its words first and by its top second, so the blocks carry areas measured
 * in parts of the page's height.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { headedBy } from './pdf_outline.ts'

const area = (top: number) => ({ left: 0.1, right: 0.9, top, bottom: top + 0.02 })

test('what a PDF lists are its headings, in the words of the page, without what stands close above, and others stand below them', () => {
  const outline = [
    { title: 'Supply andDemand', level: 1, page: 1, top: 0.1 },
    { title: 'Prices', level: 1, page: 1, top: 0.5 },
    // Its place was lost, and the program wrote that of another.
    { title: 'Appendix', level: 1, page: 1, top: 0.5 },
    { title: 'Taxes', level: 1, page: 1, top: 0.7 },
    { title: 'Scanned', level: 1, page: 2, top: 0 },
    { title: 'Scanned, too', level: 2, page: 3, top: 0 },
  ]
  // "Prices" is no block of its own, so it goes before the first free one that ends below 0.5,
  // "Prices fall." at 0.6. Nothing stands on pages 2 and 3, so both scanned titles are dropped.
  const blocks = [
    { text: 'A book', page: 1, area: area(0.05), level: 1 },
    { text: '1. Supply and', page: 1, area: area(0.1) },
    { text: 'Demand', page: 1, area: area(0.13) },
    { text: 'They meet.', page: 1, area: area(0.2) },
    { text: 'Where they meet', page: 1, area: area(0.3), level: 1 },
    { text: 'At the market.', page: 1, area: area(0.4) },
    { text: 'Prices fall.', page: 1, area: area(0.6) },
    { text: 'x 2 1.2 Taxes', page: 1, area: area(0.7), level: 2 },
    { text: 'They rise.', page: 1, area: area(0.8) },
  ]
  assert.deepEqual(
    headedBy(outline, blocks).map(({ text, level }) => [level, text]),
    [
      [1, 'A book'],
      [1, '1. Supply and Demand'],
      [undefined, 'They meet.'],
      [2, 'Where they meet'],
      [undefined, 'At the market.'],
      [1, 'Prices'],
      [undefined, 'Prices fall.'],
      [undefined, 'x 2'],
      [1, '1.2 Taxes'],
      [undefined, 'They rise.'],
    ],
  )
})

test('chapters that a PDF forgot to list stand above their parts, like the one that it lists', () => {
  const lines = ['Lab 1: Tides', 'Aim', 'Lab 2: Waves', 'Aim', 'Lab 3: Wind', 'Aim']
  const blocks = lines.map((text, at) => ({ text, page: at + 1, area: area(0.1), level: 1 }))
  const outline = blocks
    .filter(({ text, page }) => page === 1 || text === 'Aim')
    .map(({ text, page }) => ({ title: text, level: 1, page, top: 0.1 }))
  // One chapter is listed and three are found, which reaches the 1 + 2 needed to lift them to 0.
  // Otherwise Lab 2 would get level 2, below the "Aim" before it.
  assert.deepEqual(
    headedBy(outline, blocks).map(({ level }) => level),
    [0, 1, 0, 1, 0, 1],
  )
})
