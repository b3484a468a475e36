import assert from 'node:assert/strict'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test } from 'node:test'
import { deflateRawSync } from 'node:zlib'
import { pdfFile } from '../../../tests/pdf_file.ts'
import { formatOf, readFile } from './read_file.ts'
import { FileProblemError, materialFrom } from './read_material.ts'
import { readMarkdown } from './read_text.ts'
import { docFile, officeFile, pptFile, rewritten } from './test_files.ts'

const folder = mkdtempSync(join(tmpdir(), 'material-'))

async function read(name: string, content: Buffer | string, limitMs?: number) {
  const path = join(folder, name)
  writeFileSync(path, content)
  return readFile(path, formatOf(name), limitMs)
}

const chapter = '第一章 记忆'
const [first, second] = ['工作记忆只能容纳少量组块。', 'A chunk is bound by its meaning.']
const markdown = `# ${chapter}\n\n${first}\n\n${second}\n`
const lines = [chapter, first, second]
const subtitles = `1\n00:00:01,000 --> 00:00:02,500\n${first}\n\n2\n00:00:03,000 --> 00:00:04,000\n<i>A chunk is bound</i>\nby its meaning.\n`

test('every format gives the same text below its heading', async () => {
  const files: Readonly<Record<string, Buffer | string>> = {
    'a.pdf': pdfFile([{ lines }]),
    'a.doc': docFile(lines),
    'a.docx': await officeFile(markdown, 'docx'),
    'chinese.docx': rewritten(
      await officeFile(markdown, 'docx'),
      ['/word/document.xml', '/word/styles.xml'],
      (xml) => xml.replaceAll('"Heading1"', '"10"'),
    ),
    'a.odt': await officeFile(markdown, 'odt'),
    'a.ppt': pptFile([lines]),
    'a.pptx': await officeFile(markdown, 'pptx'),
    'title-last.pptx': rewritten(await officeFile(markdown, 'pptx'), ['/ppt/slides/slide1.xml'], (xml) =>
      xml.replace(/(<p:sp>.*?<\/p:sp>)(.*)(?=<\/p:spTree>)/s, '$2$1'),
    ),
    'a.odp': await officeFile(markdown, 'odp'),
    'a.rtf': await officeFile(markdown, 'rtf'),
    'a.epub': await officeFile(markdown, 'epub'),
    'a.md': markdown,
    'a.markdown': markdown,
    'a.txt': lines.join('\r\n\r\n'),
    'a.srt': subtitles,
    'a.vtt': `WEBVTT\n\nNOTE not said\n\n${subtitles.replaceAll(',', '.')}`,
  }
  const found: Record<string, object> = {}
  for (const [name, content] of Object.entries(files)) {
    const { passages, unitKind, unitCount } = await read(name, content)
    const text = passages
      .map((passage) => passage.text)
      .join('')
      .replace(/\s+/g, '')
    found[name] = { headings: passages[0]?.headings, text, page: passages[0]?.page, unitKind, unitCount }
  }
  const text = `${first}${second}`.replace(/\s+/g, '')
  const page = { headings: [chapter], text, page: 1, unitKind: 'pages', unitCount: 1 }
  const document = { headings: [chapter], text, page: undefined, unitKind: 'documentBlocks', unitCount: 3 }
  const cues = { headings: [], text, page: undefined, unitKind: 'subtitleCues', unitCount: 2 }
  const plain = { ...document, unitKind: 'lines', unitCount: 5 }
  assert.deepEqual(found, {
    'a.pdf': page,
    'a.doc': document,
    'a.docx': document,
    'chinese.docx': document,
    'a.odt': document,
    'a.ppt': page,
    'a.pptx': page,
    'title-last.pptx': page,
    'a.odp': page,
    'a.rtf': document,
    'a.epub': document,
    'a.md': plain,
    'a.markdown': plain,
    'a.txt': plain,
    'a.srt': cues,
    'a.vtt': cues,
  })
})

/** Much of one letter, in little. */
const unpacked = 150_000_000

function bomb(): Buffer {
  const content = deflateRawSync(Buffer.alloc(unpacked, 'a'), { level: 1 })
  const name = Buffer.from('word/document.xml')
  const head = Buffer.alloc(30)
  head.writeUInt32LE(0x04034b50, 0)
  head.writeUInt16LE(20, 4)
  head.writeUInt16LE(8, 8)
  head.writeUInt32LE(content.length, 18)
  head.writeUInt32LE(unpacked, 22)
  head.writeUInt16LE(name.length, 26)
  const entry = Buffer.alloc(46)
  entry.writeUInt32LE(0x02014b50, 0)
  head.copy(entry, 6, 4, 30)
  const end = Buffer.alloc(22)
  end.writeUInt32LE(0x06054b50, 0)
  end.writeUInt16LE(1, 8)
  end.writeUInt16LE(1, 10)
  end.writeUInt32LE(entry.length + name.length, 12)
  end.writeUInt32LE(head.length + name.length + content.length, 16)
  return Buffer.concat([head, name, content, entry, name, end])
}

test('a file that can’t be read says why', async () => {
  const whole = await officeFile(markdown, 'docx')
  const scanned = pdfFile([{ lines: [], hasPicture: true }])
  const wrongLetters = 'c7]#du`xbH]?\u0001l7tv]#by{`#*]*_^a`Kb|<5=@'.repeat(3)
  const cases: readonly [what: string, name: string, content: Buffer | string, problem: string][] = [
    ['cut off', 'cut.docx', whole.subarray(0, whole.length / 2), 'unreadableSourceFile'],
    [
      'a cut PDF',
      'cut.pdf',
      pdfFile([{ lines, fillingBytes: 9000 }]).subarray(0, 9000),
      'unreadableSourceFile',
    ],
    ['a picture', 'a.docx', Buffer.from('\x89PNG\r\n\x1a\n0000', 'latin1'), 'unreadableSourceFile'],
    ['another old file', 'b.ppt', docFile(lines), 'unreadableSourceFile'],
    ['unpacks to too much', 'bomb.docx', bomb(), 'oversizedSourceFile'],
    ['scanned', 'scanned.pdf', scanned, 'scannedPdf'],
    ['wrong letters', 'letters.pdf', pdfFile([{ lines: [wrongLetters] }]), 'scannedPdf'],
    ['nothing in it', 'a.txt', ' \n\n\u0007', 'emptySourceText'],
    ['no ending that we know', 'a.xlsx', 'a', 'unsupportedSourceFile'],
  ]
  const found = await Promise.all(
    cases.map(([, name, content]) =>
      read(name, content).then(
        () => 'read',
        (error) => (error instanceof FileProblemError ? error.problem : error),
      ),
    ),
  )
  assert.deepEqual(
    found,
    cases.map(([, , , problem]) => problem),
  )
})

test('a file made to hold its reader up is read like any other', async () => {
  const long = 1_500_000
  const captions = (text: string) => `WEBVTT\n\n00:01.000 --> 00:02.000\nThe mill\n${text}`
  const again = `\n\n00:02.000 --> 00:03.000\n`
  const files: Readonly<Record<string, string>> = {
    'open marks.vtt': captions('<'.repeat(long)),
    'open brackets.vtt': captions('('.repeat(long)),
    'empty lines.vtt': captions('\n'.repeat(long)),
    'said twice.vtt': captions(`${'a'.repeat(long / 2)}${again}${'a'.repeat(long / 2)}b`),
    'blanks.md': `The mill\n\n# a${' '.repeat(long)}b`,
    'signs.md': `The mill\n\n${`# ${'* #'.repeat(150)}\n`.repeat(long / 450)}`,
  }
  for (const [name, content] of Object.entries(files)) {
    const { passages } = await read(name, content)
    assert.match(passages[0]?.text ?? '', /^The mill/, name)
  }
})

test('a file that takes too long is given up', async () => {
  await assert.rejects(read('a.pdf', pdfFile([{ lines }]), 1), FileProblemError)
})

test('of cards that are all made alike, the words stay', async () => {
  const cards = Array.from({ length: 12 }, (_, at) => ({ lines: [`Tide ${at} lifts a boat.`] }))
  assert.equal((await read('cards.pdf', pdfFile(cards))).passages.length, cards.length)
})

test('scanned pages are named, and the rest is read with its places', async () => {
  const pages = [{ lines: [first, second] }, { lines: [], hasPicture: true }, { lines: ['The end of it.'] }]
  const { passages, imageOnlyPages } = await read('book.pdf', pdfFile(pages))
  assert.deepEqual(imageOnlyPages, [2])
  assert.deepEqual(
    passages.map(({ page, text }) => [page, text]),
    [
      [1, first + second],
      [3, 'The end of it.'],
    ],
  )
  const { left = 0, top = 0, right = 0, bottom = 0 } = passages[0]?.area ?? {}
  assert.ok(left > 0.1 && left < 0.13 && top > 0.05 && top < bottom && bottom < 0.15 && right < 0.8)
})

test('a list that a browser has printed keeps its points, whose bullets are drawn and no text', async () => {
  const lists = [
    [
      '十五个工作日内发放证件',
      '证件遗失的应当申请补办，补办的证件与原来的证件有同',
      '样的效力',
      '有效期为一年',
    ],
    [
      'the card is free',
      'lost cards are replaced by the office that has sent',
      'them at first',
      'no letter is needed',
    ],
  ]
  const { passages } = await read(
    'printed.pdf',
    pdfFile(lists.map((lines) => ({ lines, points: [0, 1, 3] }))),
  )
  assert.deepEqual(
    passages.map(({ text }) => text),
    [
      '- 十五个工作日内发放证件\n- 证件遗失的应当申请补办，补办的证件与原来的证件有同样的效力\n- 有效期为一年',
      '- the card is free\n- lost cards are replaced by the office that has sent them at first\n- no letter is needed',
    ],
  )
})

test('a PDF that lists its parts has them as headings', async () => {
  const pages = ['By somebody.', 'Some are long.', 'Others are short.'].map((line) => ({ lines: [line] }))
  const outline = [{ title: 'Slide 1: Waves', page: 1, children: [{ title: 'Short ones', page: 2 }] }]
  const { passages } = await read('listed.pdf', pdfFile(pages, outline))
  assert.deepEqual(
    passages.map(({ headings }) => headings),
    [[], ['Waves'], ['Waves', 'Short ones']],
  )
})

test('old texts are read in the character set they were written in', async () => {
  const [simplified, japanese, french] = [
    [0xd5, 0xe2, 0xca, 0xc7, 0xce, 0xd2, 0xb5, 0xc4, 0xca, 0xe9, 0xa1, 0xa3],
    [0x82, 0xb1, 0x82, 0xea, 0x82, 0xcd, 0x8e, 0x84, 0x82, 0xcc, 0x96, 0x7b, 0x82, 0xc5, 0x82, 0xb7],
    [...Buffer.from('Le caf\xe9 est ferm\xe9 \xe0 midi.', 'latin1')],
  ].map((bytes) => Buffer.from(bytes)) as [Buffer, Buffer, Buffer]
  const texts = [simplified, japanese, french, Buffer.from('\ufeff木', 'utf16le')]
  const found = []
  for (const bytes of texts) found.push((await read('old.txt', bytes)).passages[0]?.text)
  assert.deepEqual(found, ['这是我的书。', 'これは私の本です', 'Le café est fermé à midi.', '木'])
})

test('notes may underline their titles, and begin with what only programs read', () => {
  const notes =
    '---\ntitle: Sea\ntags: [a]\n---\n\n[TOC]\n\nThe *Sea*\n=======\n\nTides\n---\n\n- Salt\n---\nIt stays.\n\n---\n\nAlways.'
  const blocks = readMarkdown(notes).blocks.filter(({ text }) => text !== '')
  assert.deepEqual(
    blocks.map(({ text, level }) => [text, level]),
    [
      ['The Sea', 1],
      ['Tides', 2],
      ['- Salt\n---\nIt stays.', undefined],
      ['---', undefined],
      ['Always.', undefined],
    ],
  )
})

test('the formulas of a Word file stay formulas', async () => {
  const run = (text: string) => `<m:r><m:t>${text}</m:t></m:r>`
  const formula = `<m:oMath xmlns:m="http://schemas.openxmlformats.org/officeDocument/2006/math"><m:sSup><m:e>${run('r')}</m:e><m:sup>${run('2')}</m:sup></m:sSup></m:oMath>`
  const file = rewritten(
    await officeFile('It grows with FORMULA alone.', 'docx'),
    ['/word/document.xml'],
    (xml) => xml.replace('FORMULA', `</w:t></w:r>${formula}<w:r><w:t xml:space="preserve">`),
  )
  const { passages } = await read('formulas.docx', file)
  assert.equal(passages[0]?.text, 'It grows with $r^2$ alone.')
})

test('links between notes are read as they are shown', () => {
  const [block] = readMarkdown('The [[Moon#Full|full moon]] pulls at the [[Sea]]. ![[tide.png]]').blocks
  assert.equal(block?.text.trim(), 'The full moon pulls at the Sea.')
})

test('notes that were written for TeX are read without its spaces and remarks', () => {
  const [block] = readMarkdown('使用\\,Gibbs~采样，$a\\,b$ 也一样。  %?? 采样').blocks
  assert.equal(block?.text, '使用 Gibbs 采样，$a\\,b$ 也一样。')
  const formula = '\\begin{align}\nh = 2a\n\\end{align}'
  const { blocks } = readMarkdown(`即\n${formula}\n涨潮。<!-- % 12 -->\n\n$$\n${formula}\n$$`)
  assert.deepEqual(
    blocks.map(({ text }) => text),
    [`即\n$$${formula}$$\n涨潮。`, `$$\n${formula}\n$$`],
  )
})

test('notes without a heading of their own bear the title of their program, and their indents are no text', () => {
  const { blocks } = readMarkdown('---\ntitle: "Sea"\n---\n&emsp;&emsp;It is wide.\n\n## Tides\n\nThey rise.')
  assert.deepEqual(
    blocks.filter(({ text }) => text !== ''),
    [{ text: 'Sea', level: 2 }, { text: 'It is wide.' }, { text: 'Tides', level: 2 }, { text: 'They rise.' }],
  )
})

test('slides that share a title are one part, a chapter’s number has its name, and what leads to a formula is no title', () => {
  const slides: readonly (readonly [title: string, text: string])[] = [
    ['Chapter 3', 'The Tides of the Sea'],
    ['Figure 2.1: Tides (1 of 2)', 'They rise.'],
    ['Tides (2 of 2)', 'They fall.'],
    ['Continued', 'Twice a day.'],
    ['Tide', 'Also at night.'],
    ['Adding (2) to (1), we have', 'h = 2a'],
    ['Another Example', 'The sea at home.'],
  ]
  const blocks = slides.flatMap(([title, text], at) => [
    { text: title, level: 1, page: at + 1 },
    { text, page: at + 1 },
  ])
  const { passages } = materialFrom('pptx', { blocks, unitKind: 'pages', unitCount: slides.length })
  assert.deepEqual(
    passages.map(({ headings, text }) => [headings.join(' > '), text]),
    [
      ['', 'Chapter 3: The Tides of the Sea'],
      ['Tides', 'They rise.'],
      ['Tides', 'They fall.'],
      ['Tides', 'Twice a day.'],
      ['Tides', 'Also at night.'],
      ['Tides', 'Adding (2) to (1), we have\n\nh = 2a'],
      ['Tides', 'Another Example\n\nThe sea at home.'],
    ],
  )
})

test('a listing may stand in a point, and one that ends in its line is a word', () => {
  const notes = '- ```js\n  # no title\n  ```\n\n```sea```\n\n# Tides\n\nThey rise.'
  assert.deepEqual(
    readMarkdown(notes).blocks.flatMap(({ text, level }) => (level === undefined ? [] : [text])),
    ['Tides'],
  )
})

test('a text whose lines are all dressed as headings is no heap of scraps', () => {
  const lines = ['Tides', 'Waves', '', 'Wind', 'Salt']
  const blocks = [{ text: 'The Sea', level: 1 }, ...lines.map((text) => ({ text, level: 2 }))]
  const { passages } = materialFrom('docx', { blocks, unitKind: 'documentBlocks', unitCount: 6 })
  assert.deepEqual(
    passages.map(({ headings, text }) => [headings.join(' > '), text]),
    [['The Sea', 'Tides\n\nWaves\n\nWind\n\nSalt']],
  )
})
