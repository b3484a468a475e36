import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { OpenPdf } from './open_pdf_file.ts'
import { PageTexts } from './page_texts.ts'

const lines = [
  ['Rules: https://example.org/a#rules', 40, 100],
  ['Opening hours', 320, 700],
  ['From ten to six', 320, 686],
  ['(except on Mondays).', 320, 674],
  ['Imprint', 600, 90],
] as const

test('the last line of a column and the first one of the next stay apart', async () => {
  const items = lines.map(([str, left, bottom], at) => ({
    str,
    dir: 'ltr',
    width: str.length * 5,
    height: 10,
    transform: [10, 0, 0, 10, left, bottom],
    fontName: 'serif',
    // As the library tells it: only of lines that go on in their column.
    hasEOL: at === 1 || at === 2,
  }))
  const page = { view: [0, 0, 595, 842], getTextContent: async () => ({ items, styles: {}, lang: null }) }
  const pdf = {
    document: { numPages: 1, getPage: async () => page },
    library: { normalizeUnicode: (text: string) => text },
  }
  const { text } = await new PageTexts(pdf as unknown as OpenPdf).read(0)
  assert.equal(text, lines.map(([line]) => line).join('\n'))
})
