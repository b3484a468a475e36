import assert from 'node:assert/strict'
import { test } from 'node:test'
import { linesOfPage, type PdfText } from './pdf_lines.ts'
import { paragraphsOf } from './pdf_paragraphs.ts'
import { withWholeSentences } from './whole_sentences.ts'

const shape = { width: 600, height: 800, transform: [1, 0, 0, -1, 0, 800] }

/** Each piece as a text, and where it stands: from the left, from below, size and width. */
function drawn(pieces: string): PdfText[] {
  return pieces.split('|').map((piece) => {
    const [str = '', ...numbers] = piece.split('_')
    const [left = 0, bottom = 0, size = 0, width = 0] = numbers.map(Number)
    return { str, width, height: size, transform: [size, 0, 0, size, left, bottom] }
  })
}

function written(str: string, left: number, bottom: number, size = 10): PdfText {
  return { str, width: str.length * size * 0.5, height: size, transform: [size, 0, 0, size, left, bottom] }
}

function read(...pages: readonly (readonly PdfText[])[]) {
  const lines = pages.map((texts, at) => ({ number: at + 1, ...linesOfPage(texts, shape) }))
  return withWholeSentences(paragraphsOf(lines)).map(({ text }) => text)
}

/** As TeX writes it: the fraction from above to below, then the rest. */
const line =
  '•_54_398_11_8|线_67_398_11_11|⃗_277_380_11_0|B_277_378_11_6|=_287_378_11_9|μ_301_385_11_6|0_307_383_7_3|4_300_370_11_5|π_305_370_11_7|∮_315_392_11_6|l_321_368_7_2|I_328_385_11_3|d_332_385_11_6|⃗_336_387_11_0|l_338_385_11_3|×_344_385_11_8|⃗_353_385_11_0|r_355_385_11_4|r_339_370_11_4|3_343_373_7_3'
const surface =
  '•_54_349_11_8|面_67_349_11_11|⃗_273_332_11_0|B_274_330_11_6|=_283_330_11_9|μ_298_337_11_6|0_304_335_7_3|4_296_322_11_5|π_302_322_11_7|∬_312_344_11_10|⃗_327_339_11_0|i_329_337_11_3|×_335_337_11_8|⃗_343_337_11_0|r_345_337_11_4|r_335_322_11_4|3_340_325_7_3|d_351_330_11_6|S_357_330_11_6'

test('a formula keeps all its parts, in the order in which they are written', () => {
  assert.deepEqual(read([...drawn(line), ...drawn(surface)]), [
    '- 线⃗B = μ0 4π ∮ l Id⃗l ×⃗ r r3',
    '- 面⃗B = μ0 4π ∬ ⃗ i ×⃗ r r3 dS',
  ])
})

test('the text around formulas stays in its order', () => {
  const before = 'As they are independent, the only way for the equation to hold is'
  const after = 'and it follows from this for each of the parts of the system that'
  const plus = '+_250_600_10_8|c_262_600_10_5'
  assert.deepEqual(
    read([
      written(before, 50, 660),
      ...drawn(
        'F_250_630_10_6|=_260_630_10_8|d_272_637_10_5|d_270_623_10_5|t_275_623_10_3|·_281_630_10_3|p_286_630_10_5',
      ),
      ...drawn(plus),
      written(after, 50, 570),
      written('L = T', 250, 540),
      written('we can write it as', 50, 510),
    ]),
    [before, 'F = d dt · p', '\\+ c', after, 'L = T', 'we can write it as'],
  )
})

test('a formula that a browser prints after all text stands where its page shows it', () => {
  const lines = ['The force is thus', 'and the work is thus', 'which was to be shown.']
  const formulas = drawn(
    'F_250_670_10_6|=_260_670_10_8|m_270_670_10_8|W_250_610_10_6|=_260_610_10_8|∫_270_622_10_6|b_278_620_7_4|a_274_602_7_4|F_284_610_10_6',
  )
  assert.deepEqual(read([...lines.map((line, at) => written(line, 50, 700 - at * 60)), ...formulas]), [
    'The force is thus',
    'F = m',
    'and the work is thus',
    'W = ∫ b a F',
    'which was to be shown.',
  ])
})

test('a formula at the top of its page is no running head, though others begin like it', () => {
  const page = (rest: string) => [
    ...drawn('d_300_760_10_5|d_298_746_10_5|t_303_746_10_3|x_310_753_10_5'),
    written(`is how fast ${rest}.`, 50, 600),
  ]
  assert.deepEqual(
    read(page('it goes'), page('it falls'), page('it turns')).filter((text) => !text.startsWith('is')),
    ['d dt x', 'd dt x', 'd dt x'],
  )
})

const words = 'the tide comes in and goes out again'
const column = (left: number, line = words, step = 12) =>
  Array.from({ length: 10 }, (_, at) => written(line, left, 700 - at * step))
const alternating = (one: readonly PdfText[], other: readonly PdfText[]) =>
  one.flatMap((each, at) => [each, other[at] as PdfText])
const formulas = Array.from({ length: 6 }, (_, at) =>
  drawn(surface).map((piece) => ({
    ...piece,
    transform: piece.transform.with(5, (piece.transform[5] ?? 0) + 300 - at * 50),
  })),
).flat()

const pages: [what: string, hasColumns: boolean, texts: readonly PdfText[]][] = [
  ['two columns', true, [...column(50), ...column(320)]],
  ['three columns', true, [...column(50), ...column(240), ...column(430)]],
  ['two columns below a title', true, [written(words.repeat(2), 50, 740), ...column(50), ...column(320)]],
  ['one column of text', false, column(50, words.repeat(2))],
  ['formulas in the middle', false, formulas],
  ['wide cells beside each other', false, alternating(column(50, words, 30), column(320, words, 30))],
  [
    'notes in the margin',
    false,
    alternating(column(50, `${words} ${words}`, 30), column(450, 'a note of its own', 30)),
  ],
]

test('only what is written one column after the other has columns', () => {
  assert.deepEqual(
    pages.map(([what, , texts]) => [what, linesOfPage(texts, shape).hasColumns]),
    pages.map(([what, hasColumns]) => [what, hasColumns]),
  )
})
