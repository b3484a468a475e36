import assert from 'node:assert/strict'
import { test } from 'node:test'
import { inReadingOrder, type PrintedWord } from './reading_order.ts'

/** Words as the library gives them, ten points large and from the left; a bar stands between them, an arrow leads back. */
function printed(line: string): PrintedWord[] {
  let left = 300
  return line.split('|').map((str, at, all) => {
    if (str.startsWith('←')) left = 100
    const text = str.replace('←', '')
    const width = /^\p{Mn}$/u.test(text) ? 0 : 5 * text.length
    const dir = /[\u0590-\u08ff\ufe70-\ufefc]/.test(text) ? 'rtl' : 'ltr'
    const item = { str: text, dir, width, height: 10, transform: [10, 0, 0, 10, left, 700] }
    left += width
    return { ...item, fontName: '', hasEOL: at === all.length - 1 }
  })
}

const cases: [what: string, line: string, read: string][] = [
  ['words', 'שמח| |בלב| |אחים| |עורו', 'עורו אחים בלב שמח'],
  [
    'numbers, brackets and foreign words',
    '.|זה| |Windows 11|ו־| |12.5%| |,|2027| |בשנת| |(|עולם|)| |שלום',
    'שלום (עולם) בשנת 2027, 12.5% ו־Windows 11 זה.',
  ],
  ['signs that are drawn with a number', '!12/05/2027-|ב| |20–10', '10–20 ב-12/05/2027!'],
  ['a sign from another font', '₪|90| |מחיר', 'מחיר ₪90'],
  ['an item of a list', 'חברות גדולות מאוד| |Word-|ו| |Google| |.|2', '2. Google ו-Word חברות גדולות מאוד'],
  [
    'Hebrew in English',
    'The word| |עולם| |שלום| |means hello (world).',
    'The word שלום עולם means hello (world).',
  ],
  ['Arabic, letter by letter', 'ﻞ|ﻴ|ﻟ| |ﺎ|ﻳ', 'ﻳﺎ ﻟﻴﻞ'],
  ['vowel points', 'ם|ֹ|ו|ל|שָׁ', 'שָׁלוֹם'],
  ['cells of a table, whichever is drawn first', 'תא|←שני', 'תא שני'],
]

test('a line with Hebrew or Arabic is read as its document has it', () => {
  for (const [what, line, read] of cases) {
    const items = inReadingOrder(printed(line))
    assert.equal(items.map(({ str }) => str).join(''), read, what)
    assert.deepEqual([items.findIndex(({ hasEOL }) => hasEOL)], [items.length - 1], what)
  }
})

test('some programs draw from the right, letter by letter', () => {
  const drawn = printed(')|ם|ל|ו|ע|(| |ם|ֹ|ו|ל|ש').reverse()
  const items = inReadingOrder(drawn.map((item) => ({ ...item, hasEOL: false })))
  assert.equal(items.map(({ str }) => str).join(''), 'שלוֹם (עולם)')
})

test('lines from the left stay as they are, also beside others', () => {
  const english = printed('2.| |Second|←First (of two)')
  assert.equal(inReadingOrder(english), english)
  const items = inReadingOrder([...printed('נגילה| |הבה'), ...english])
  assert.deepEqual(items.slice(-english.length), english)
})
