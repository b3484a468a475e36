/*
 * Checks the way from the pieces of text that a PDF draws to the paragraphs read from them. Each
 * test places its pieces by hand, linesOfPage makes lines of them, and paragraphsOf takes the
 * pages together and gives blocks with a page and perhaps a level. Some tests stop at the lines,
 * others pass the blocks on to withWholeSentences or listsTogether, and one gives its pages to
 * withoutSteps. They share nothing but helpers and fixed data, so their order doesn't matter.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { listsTogether } from './list_points.ts'
import { linesOfPage, type PdfText } from './pdf_lines.ts'
import { paragraphsOf } from './pdf_paragraphs.ts'
import { withoutSteps } from './slide_steps.ts'
import { withWholeSentences } from './whole_sentences.ts'

/** A letter is half as wide as it is high. */
function written(str: string, left: number, top: number, size = 10): PdfText {
  // PDF counts upwards from the lower edge, so a top of 100 is written as 700. The 800 must agree
  // with the last number of the page's transform, which turns it back into 100.
  return { str, width: str.length * size * 0.5, height: size, transform: [size, 0, 0, size, left, 800 - top] }
}

/**
 * Each page made here has the same word and its own number at 30 from the top. Both must be gone
 * from the paragraphs.
 */
function page(number: number, ...texts: readonly PdfText[]) {
  const header = [written('Waves', 50, 30), written(String(number), 500, 30)]
  return {
    number,
    ...linesOfPage([...header, ...texts], { width: 600, height: 800, transform: [1, 0, 0, -1, 0, 800] }),
  }
}

const shape = { width: 600, height: 800, transform: [1, 0, 0, -1, 0, 800] }
/**
 * Pages count from 1, and an empty list still takes a number, so [[], lines] puts the lines on
 * page 2.
 */
const numbered = (pages: readonly (readonly PdfText[])[]) =>
  pages.map((texts, at) => ({ number: at + 1, ...linesOfPage(texts, shape) }))
const column = (left: number, words: string) =>
  Array.from({ length: 8 }, (_, line) =>
    written(`${words} line ${line} goes on and on`, left, 100 + line * 12),
  )
/**
 * Three cells in each of four rows, 120 apart across and 14 down. Read as columns, they would give
 * the four masses first and lose which speed belongs to which mass.
 */
const rows = Array.from({ length: 4 }, (_, row) =>
  ['mass', 'speed', 'energy'].map((name, cell) => written(`${name} ${row}`, 50 + cell * 120, 100 + row * 14)),
).flat()

test('columns are read one after the other, tables row by row, and what stands on every page is left out', () => {
  const pages = [
    page(1, ...column(50, 'Left'), ...column(320, 'Right')),
    page(2, ...rows),
    page(
      3,
      written('Waves', 50, 100, 18),
      written('Some are long, as in wa-', 50, 130),
      written('ter.', 50, 142),
    ),
  ]
  assert.deepEqual(
    pages.map(({ hasColumns, hasTable }) => [hasColumns, hasTable]),
    [
      [true, false],
      [false, true],
      [false, false],
    ],
  )
  // The five are one block for each column, one for the whole table, the heading and the sentence.
  // The large "Waves" on page 3 has the very words of the running head and must survive its
  // removal.
  const blocks = paragraphsOf(pages).map(({ text, level, page }) => [page, level, text])
  assert.equal(blocks.length, 5)
  // An undefined level becomes nothing when an array is turned into a string, hence the two
  // commas.
  assert.match(String(blocks[0]), /^1,,Left line 0.*Left line 7 goes on and on$/)
  assert.match(String(blocks[1]), /^1,,Right line 0/)
  assert.deepEqual(blocks.slice(2), [
    [2, undefined, [0, 1, 2, 3].map((row) => `mass ${row} | speed ${row} | energy ${row}`).join('\n')],
    [3, 1, 'Waves'],
    [3, undefined, 'Some are long, as in water.'],
  ])
})

test('running heads, contents and the letters of an index are no headings, and a long heading is one', () => {
  const size = { width: 600, height: 800, transform: [1, 0, 0, -1, 0, 800] }
  const text = (top: number) => written('Prices bring together what is asked for and what is there.', 50, top)
  // These are larger than the text, 14 against 10, so size alone would make headings of them. The
  // dots and the number at the end mark them as entries of a list.
  const contents = ['Supply and Demand', 'Market Failure', 'Index'].map((title, at) =>
    written(`${title} . . . . . ${at + 1}`, 50, 130 + at * 14, 14),
  )
  // The running heads write a colon where the headings have a full stop, so the two are alike but
  // not equal. The heading of chapter 1 fills two lines, 22 apart, and has to come back as one.
  // The lone "M" is larger than the text, yet no heading.
  const pages = [
    [written('Contents', 50, 100, 18), ...contents],
    [written('Chapter 1. Supply and', 50, 100, 18), written('Demand', 50, 122, 18), text(150)],
    [written('Chapter 1: Supply and Demand', 50, 30), written('2', 500, 30), text(100)],
    [written('Chapter 2. Market Failure', 50, 100, 18), text(130), written('3', 300, 780)],
    [
      written('Chapter 2: Market Failure', 50, 30),
      written('4', 500, 30),
      written('M', 50, 100, 14),
      text(130),
    ],
  ].map((texts, at) => ({ number: at + 1, ...linesOfPage(texts, size) }))
  assert.deepEqual(
    paragraphsOf(pages).flatMap(({ text, level }) => (level === undefined ? [] : [text])),
    ['Chapter 1. Supply and Demand', 'Chapter 2. Market Failure'],
  )
})

test('the head of a chapter goes also where margins are wide and plates have no number', () => {
  const pages = numbered(
    Array.from({ length: 8 }, (_, at) => {
      // The fifth page has neither head nor number, and the count goes on after it: pages 1 to 4
      // carry 1 to 4, pages 6 to 8 carry 5 to 7. The distance between page and printed number thus
      // changes once within the document.
      const number = at < 4 ? at + 1 : at
      return [
        written(`Rivers bend, lesson ${'abcdefgh'[at]}.`, 50, 300),
        ...(at === 4 ? [] : [written(at % 2 ? 'Rivers' : 'Lesson', 50, 650), written(`${number}`, 500, 650)]),
      ]
    }),
  )
  // The heads stand at 650 of 800, far from the edge, and change between "Lesson" and "Rivers"
  // from page to page. The text has the same words in it and must keep them.
  assert.deepEqual(
    paragraphsOf(pages).map(({ text }) => text),
    [...'abcdefgh'].map((name) => `Rivers bend, lesson ${name}.`),
  )
})

// The first lines differ by their dates alone and the last line is the same on all four pages,
// much as running heads are. Leaving out whatever comes back would lose both, so all twelve blocks
// are expected.
test('minutes keep their dates and who has signed them, on each page', () => {
  const days = ['14 March', '21 March', '28 March', '4 April']
  const pages = days.map((day) => [
    written(`Session of ${day} 1887`, 50, 60, 14),
    written(`The mill was spoken of on ${day}.`, 50, 100),
    written('Signed: Reed, mayor.', 50, 750),
  ])
  assert.deepEqual(
    paragraphsOf(numbered(pages)).map(({ text, level }) => [level, text]),
    days.flatMap((day) => [
      [1, `Session of ${day} 1887`],
      [undefined, `The mill was spoken of on ${day}.`],
      [undefined, 'Signed: Reed, mayor.'],
    ]),
  )
})

// With a single page there is nothing to compare, so the date, the address and "1/1" have to be
// known by their form and their place at the edges.
test('what a browser prints around a page is no text of it, though it stands there once', () => {
  const texts = [
    written('12/31/26, 1:02 PM', 30, 20, 8),
    written('The tide comes twice a day.', 50, 130),
    written('https://sea.test/tides', 30, 785, 8),
    written('1/1', 560, 785, 8),
  ]
  const printed = {
    number: 1,
    ...linesOfPage(texts, { width: 600, height: 800, transform: [1, 0, 0, -1, 0, 800] }),
  }
  assert.deepEqual(
    paragraphsOf([printed]).map(({ text }) => text),
    ['The tide comes twice a day.'],
  )
})

// NFKC turns the first and the last sign into common letters, but has no mapping for ⻚, which
// comes from the supplement of radicals. Normalising alone would therefore leave it as it is.
test('radicals that stand for words are read as words', () => {
  const { lines } = linesOfPage([written('⼯作的⻚⾯', 50, 100)], {
    width: 600,
    height: 800,
    transform: [1, 0, 0, -1, 0, 800],
  })
  assert.equal(lines[0]?.text, '工作的页面')
})

/**
 * What written makes has no font name. Tests in which the font matters add it here.
 */
const inFont = (text: PdfText, fontName: string): PdfText => ({ ...text, fontName })

// A full line has 45 letters and is 225 wide, so the left column ends at 275 and the right one
// starts at 320. The sentence runs through both and ends on page 2, with the small note standing
// between its parts.
test('a sentence that goes on in the next column or on the next page is whole, past notes and running heads', () => {
  const line = 'and a sentence that fills its line to the end'
  const fill = (left: number, from: number, count: number) =>
    Array.from({ length: count }, (_, at) => written(line, left, from + at * 12))
  const pages = numbered([
    [
      written('The tide', 50, 88),
      ...fill(50, 100, 8),
      written('1 A note below the text.', 50, 400, 7),
      ...fill(320, 100, 7),
      written('is long. The moon pulls at the sea on both sides', 320, 184),
    ],
    [written('of the earth, which turns below.', 50, 100), written('So it rises twice.', 50, 140)],
  ])
  // Taking out the repeated lines leaves the joints to be compared: "The tide" meets "is long." if
  // the right column follows straight on the left. The whole sentence keeps the page on which it
  // began.
  assert.deepEqual(
    withWholeSentences(paragraphsOf(pages)).map(({ text, page }) => [page, text.replaceAll(` ${line}`, '')]),
    [
      [1, 'The tide is long. The moon pulls at the sea on both sides of the earth, which turns below.'],
      [1, '1 A note below the text.'],
      [2, 'So it rises twice.'],
    ],
  )
})

// The title is drawn in pieces that overlap: "Two kinds of" reaches from 50 to 170, and "of
// search" starts at 150, just where its "of" stands. "Both end." comes twice, moved by 1, as a
// shadow is.
test('the points of a slide stay apart, a title with a shadow is read once, and a formula is no title', () => {
  const slide = numbered([
    [
      written('Two', 50, 60, 20),
      written('Two kinds of', 50, 60, 20),
      written('of search', 150, 60, 20),
      written('• Depth first goes down', 50, 100),
      written('• Breadth first goes', 50, 112),
      written('around', 60, 124),
      written('A stack', 50, 136),
      written('A queue holds what has not been looked at so far', 50, 148),
      written('O = b + d', 50, 200, 20),
      written('Both end.', 50, 230),
      written('Both end.', 51, 231),
    ],
  ])
  // "around" is indented and belongs to the point above it, while "A stack" starts at 50 again and
  // ends the list. The formula is as large as the title, so its size must not give it a level.
  assert.deepEqual(
    listsTogether(paragraphsOf(slide)).map(({ text, level }) => [level, text]),
    [
      [1, 'Two kinds of search'],
      [undefined, '- Depth first goes down\n- Breadth first goes around'],
      [undefined, 'A stack'],
      [undefined, 'A queue holds what has not been looked at so far'],
      [undefined, 'O = b + d'],
      [undefined, 'Both end.'],
    ],
  )
})

// All lines have the same size. The title differs by its font, its number and a little more room,
// 14 below it instead of 12. The bold line at 186 has the font as well, but stands 12 from both
// neighbours.
test('what stands apart in a font of its own is a title, and an emphasised line in the text is none', () => {
  const text = (top: number, words = 'Cells divide, and each half grows until it is whole again') =>
    inFont(written(words, 50, top), 'plain')
  const pages = numbered([
    [
      inFont(written('2.1 How cells divide', 50, 100), 'bold'),
      ...[114, 126, 138, 150, 162, 174].map((top) => text(top)),
      inFont(written('This is what all of them do', 50, 186), 'bold'),
      ...[198, 210].map((top) => text(top)),
    ],
  ])
  assert.deepEqual(
    paragraphsOf(pages).flatMap(({ text, level }) => (level === undefined ? [] : [[level, text]])),
    [[1, '2.1 How cells divide']],
  )
})

test('a line of a scanned page that was taken for larger than it is stays in its sentence', () => {
  const text = Array.from({ length: 8 }, (_, line) =>
    written('and so the ice of a glacier goes on down to the sea', 50, 200 + line * 12),
  )
  // A blank as scanned pages have it, with hardly any width and no height. "Each glacier carries"
  // ends at 170 and the next piece starts at 171, so without this blank the gap is too small to
  // show that two words meet there.
  const space = (left: number, top: number) => ({ ...written(' ', left, top), width: 1, height: 0 })
  const pages = numbered([
    [
      written('M e l t i n g Ice', 50, 100, 14),
      written('J. R. Snow', 50, 130, 14),
      written('Each glacier carries', 50, 160, 12),
      space(170, 160),
      written('many stones with it', 171, 160, 12),
      written('that it has broken from the rock below, and leaves them where it ends.', 50, 174),
      ...text,
    ],
  ])
  // The line at 160 has size 12 and the rest of its sentence 10, yet both must be one block
  // without a level. The name is as large as the title and gets none either. What follows the
  // third block isn't compared.
  assert.deepEqual(
    paragraphsOf(pages)
      .slice(0, 3)
      .map(({ text, level }) => [level, text]),
    [
      [1, 'Melting Ice'],
      [undefined, 'J. R. Snow'],
      [
        undefined,
        'Each glacier carries many stones with it that it has broken from the rock below, and leaves them where it ends.',
      ],
    ],
  )
})

// The control characters stand for "fi", "ffi" and "ft". The sign # is harder, since it is also a
// sign of its own: within "de#ne" it is read as "fi", but in "#1" and "C#" it has to stay.
test('letters that a font draws as one are read as they are', () => {
  const { lines } = linesOfPage(
    [written('De\u001cne the e\u000ecient #1 way to de#ne C# a\u0000er it.', 50, 60)],
    shape,
  )
  assert.deepEqual(
    lines.map(({ text }) => text),
    ['Define the efficient #1 way to define C# after it.'],
  )
})

// Sizes say little here: the heading has 13, and a line further down has 14. Its number "1.2" is
// what sets it apart. Blanks between Chinese letters go, but the one after the number stays.
test('a scanned Chinese page has headings by their numbers and no spaces within words', () => {
  const lines = [
    written('1.2 潮 汐的 成因', 50, 60, 13),
    written('潮汐由 月亮引起，一天两次。', 50, 90, 10),
    written('它 在 满月时最高', 50, 120, 12),
    ...[9, 11, 14, 8, 7].map((size, at) => written(`海 边的风${at}`, 50, 150 + at * 30, size)),
  ]
  const blocks = paragraphsOf(numbered([[], lines]))
  assert.deepEqual(
    blocks.slice(0, 3).map(({ text, level }) => [level !== undefined, text]),
    [
      [true, '1.2 潮汐的成因'],
      [false, '潮汐由月亮引起，一天两次。'],
      [false, '它在满月时最高'],
    ],
  )
  // It may have seen no room around a heading.
  const dense = [
    '潮汐由月亮引起，它每天涨落两次。',
    '1.3 海 浪',
    '海浪由风引起，风停了海浪也会停。',
    '1.4 Wind 与海',
    '海边常常有风。',
  ]
  // All lines are 12 apart and the headings are even smaller than the text, 10 against 10.4, yet
  // none may run into its neighbour. The blank between "Wind" and the Chinese word is a real one
  // and stays. Levels aren't compared here.
  assert.deepEqual(
    paragraphsOf(
      numbered([[], dense.map((line, at) => written(line, 50, 60 + at * 12, at % 2 ? 10 : 10.4))]),
    ).map(({ text }) => text),
    dense.map((line) => line.replace('海 浪', '海浪')),
  )
})

// The bullet is a letter "I" in a font of its own, so the font must tell it from the "I" that
// begins the sentence. An accent drawn before its letter joins it within a word, as in "G¨odel",
// but not after a blank, as in "x ˆa".
test('slides made with TeX have points and letters with accents', () => {
  const point = (text: string, top: number) => [
    inFont(written('I', 50, top), 'marks'),
    inFont(written(text, 62, top), 'plain'),
  ]
  const [page] = numbered([
    [...point('I think, said G¨odel', 100), ...point('Na¨ıve Bayes, x ˆa and ¨Innovation', 112)],
  ])
  assert.deepEqual(
    page?.lines.map(({ text }) => text),
    ['• I think, said Gödel', '• Naïve Bayes, x ˆa and ¨Innovation'],
  )
})

// Without bullets, only places can tell the points apart. The second line is indented by 30, the
// third has 40 above it instead of 24, and the fourth has neither, so it goes on with the third.
test('points of a slide whose bullets are pictures stay apart, and a line that goes on does not', () => {
  const slide = [
    written('The tide is like a long wave on the sea', 50, 100, 20),
    written('it comes in twice a day', 80, 124, 20),
    written('and goes out as often, as long as', 80, 164, 20),
    written('the moon is there', 80, 188, 20),
  ]
  assert.deepEqual(
    paragraphsOf(numbered([slide])).map(({ text }) => text),
    [
      'The tide is like a long wave on the sea',
      'it comes in twice a day',
      'and goes out as often, as long as the moon is there',
    ],
  )
})

test('a slide that appears step by step is read once', () => {
  const title = written('Salt', 50, 100, 18)
  const points = ['It stays where', 'Water goes.'].map((text, at) => written(text, 50, 140 + at * 30))
  const [first, second] = points as [PdfText, PdfText]
  const whole = written('It stays where it is.', 50, 130)
  // Page 3 still counts as a further step of page 2, though its first point has grown longer and
  // moved up by 10. Page 4 has the same title, but lacks the earlier points, so it is a slide of
  // its own. The counter at the foot differs on each page and must not hinder this.
  const pages = numbered([
    [title, written('1 / 9', 500, 790)],
    [title, first, written('2 / 9', 500, 790)],
    [title, whole, second, written('3 / 9', 500, 790)],
    [title, written('It costs little.', 50, 140), written('4 / 9', 500, 790)],
  ])
  assert.deepEqual(
    withoutSteps(pages).map(({ number }) => number),
    [3, 4],
  )
})

// Order of drawing is not order of reading. "We take a sample of size" ends at 180 and the next
// piece starts at 200, and the "n" drawn later at 185 fills that gap. The bullet at 45 likewise
// has to come first.
test('formulas and bullets that a page draws last stand where they were left out', () => {
  const texts = [
    written('We take a sample of size', 60, 100),
    written('from a sea. If', 200, 100),
    written('is their mean, it is small.', 60, 112),
    written('•', 45, 100),
    written('n', 185, 100),
    written('Y', 272, 100),
    written('X', 280, 100),
  ]
  assert.deepEqual(
    paragraphsOf(numbered([texts])).map(({ text }) => text),
    ['- We take a sample of size n from a sea. If Y X is their mean, it is small.'],
  )
})

// The point has 43 letters and the line above it 42, so it looks like one more full line of that
// paragraph. The last line starts with a small letter after a sentence without a full stop, yet
// the list between them must keep them apart.
test('a list below a line of the same length stays a list, and what stands behind it is no end of that line', () => {
  const [line, point, rest] = [
    'With each tide the sea leaves on the shore',
    '• shells, weeds and many more small stones.',
    'the rest of it goes out again.',
  ] as const
  const texts = [line, line, point].map((text, at) => written(text, 50, 100 + at * 12))
  assert.deepEqual(
    withWholeSentences(paragraphsOf(numbered([[...texts, written(rest, 50, 160)]]))).map(({ text }) => text),
    [`${line} ${line}`, point.replace('•', '-'), rest],
  )
})

test('on a slide the topmost of the large lines is its title, and a head with two words apart is none', () => {
  // The lines aren't given from top to bottom. "High sea" is larger than the title, 32 against 30,
  // but stands lower, at 300 against 60. "Wind" and "Water" share one line with a wide gap, which
  // makes it no heading.
  const slide = [
    written('Tides and waves', 60, 60, 30),
    written('High sea', 300, 300, 32),
    written('Wind', 60, 200, 20),
    written('Water', 400, 200, 20),
    ...column(60, 'The moon')
      .map((text) => ({ ...text, transform: text.transform.with(5, 300) }))
      .slice(0, 1),
  ]
  // The page is 600 high, but the transform keeps 800 because written subtracts from that. So a
  // top of 60 stays 60.
  const wide = { width: 800, height: 600, transform: [1, 0, 0, -1, 0, 800] }
  const titles = paragraphsOf([{ number: 1, ...linesOfPage(slide, wide) }]).filter(({ level }) => level)
  assert.deepEqual(
    titles.map(({ text }) => text),
    ['Tides and waves'],
  )
})

test('the signs of a formula make no line a title, and neither do the names on a title page', () => {
  const tides = 'The sea rises and falls twice a day, and nobody needs a clock who lives by it.'
  const formula = [written('∫', 330, 142, 17), written('so says the sea', 50, 142), written('f', 340, 142)]
  // On the first page only the size tells the title, 20, from the names below it, 14. On the
  // second, the large "T" reaches down two lines and begins the word "THE", and the integral sign
  // is larger than its line.
  const pages = numbered([
    ['On Tides', 'Ada Reed', 'Lisbon', 'Department of Water'].map((name, at) =>
      written(name, 50, 100 + at * 40, at > 0 ? 14 : 20),
    ),
    [
      written('T', 50, 112, 24),
      written('HE sea rises and falls twice a day, and', 64, 100),
      written('nobody needs a clock who lives by it.', 64, 112),
      ...formula,
      written('T i d e s', 50, 190, 14),
      written('o f', 120, 190, 14),
      written('S p r i n g', 150, 190, 14),
      ...[220, 232, 244].map((top) => written(tides, 50, top)),
    ],
  ])
  const blocks = paragraphsOf(pages)
  // The spaced heading comes in three pieces with blanks between its letters as well as its words.
  // Those within "T i d e s" have to go, and those around "of" have to stay.
  assert.deepEqual(
    blocks.flatMap(({ text, level }) => (level === undefined ? [] : [text])),
    ['On Tides', 'Tides of Spring'],
  )
  assert.ok(blocks.some(({ text }) => text.startsWith('THE sea rises')))
})

test('who has written a text is no part of it', () => {
  const text = [150, 162, 174].map((top) =>
    written('The tide comes twice a day, and nobody wonders.', 50, top),
  )
  // Only the words of the second line change between the two calls, not its size or place. So the
  // words themselves must decide whether it is a person or a heading.
  const titles = (second: string) =>
    paragraphsOf(numbered([[written('On Water', 50, 100, 20), written(second, 50, 130, 14), ...text]]))
      .filter(({ level }) => level !== undefined)
      .map(({ text }) => text)
  assert.deepEqual(titles('Ada Reed'), ['On Water'])
  assert.deepEqual(titles('The Tide'), ['On Water', 'The Tide'])
})

test('a watermark is no text, and a line that was printed twice is read once', () => {
  // The first four numbers turn the text by 45 degrees, while the rest of the page is level. Its
  // place, at a top of 300, is in the middle of the page.
  const watermark = {
    ...written('Shared by the library', 200, 300, 22),
    transform: [15, 15, -15, 15, 200, 500],
  }
  const { lines } = linesOfPage(
    [
      written('3 2 Stacks', 50, 100),
      written('3.2', 50, 100),
      written('Stacks', 70, 100),
      written('A stack has one end.', 50, 130),
      watermark,
    ],
    shape,
  )
  // "3 2 Stacks" covers the same room, 50 to 100, as "3.2" and "Stacks" together. The reading with
  // the full stop has to win, and the other must not appear beside it.
  assert.deepEqual(
    lines.map(({ text }) => text),
    ['3.2 Stacks', 'A stack has one end.'],
  )
})

test('clauses, answers and entries of Chinese documents stay apart, and what runs on has no blank in it', () => {
  const sheet = (...lines: readonly string[]) => {
    const texts = lines.flatMap((line, at) => {
      let left = 200
      return line.split(/(?<=^第.条)( )/).map((str) => {
        const width = str === ' ' ? 3 : str.length * 10
        left += width
        return { ...written(str, left - width, 100 + at * 16), width }
      })
    })
    return paragraphsOf(numbered([texts])).map(({ text }) => text)
  }
  const contract = [
    '第一条 租金按月支付，每月五日前汇入账户',
    '第二条 押金的退还，应当依照本合同第五条和',
    '第三条的规定。',
    '第四条 争议由双方协商解决。',
    '（一）协商不成的可以起诉',
    '甲方：华信公司',
    '乙方：李明',
  ]
  // The third line opens like a clause, but the second breaks off in the middle of naming it, so
  // both are one, without a blank. The first has no full stop either, and still ends where the
  // next clause begins.
  assert.deepEqual(sheet(...contract), [contract[0], `${contract[1]}${contract[2]}`, ...contract.slice(3)])
  const exam = ['一、选择题', '1. 细胞膜的主要成分是', 'A. 蛋白质', 'B．糖类', '2026年12月1日', '命题人']
  // Each of the six lines stays a block, though none ends in a full stop and the question seems to
  // run on into its first answer. The two answers have different stops after their letters, a
  // narrow and a wide one.
  assert.deepEqual(sheet(...exam), exam)
})
