import assert from 'node:assert/strict'
import { test } from 'node:test'
import { materialFrom } from './read_material.ts'
import { readOffice } from './read_office.ts'
import { officeFile, rewritten } from './test_files.ts'

const level = (at: number, format: string, text: string, more = '') =>
  `<w:lvl w:ilvl="${at}"><w:start w:val="1"/><w:numFmt w:val="${format}"/>${more}<w:lvlText w:val="${text}"/></w:lvl>`

const drafts = [
  level(0, 'decimal', '%1.', '<w:pStyle w:val="ListNumber"/>') +
    level(1, 'upperLetter', '%2.') +
    level(2, 'bullet', '·'),
  level(0, 'chineseCounting', '%1、') + level(1, 'decimal', '%2.', '<w:lvlRestart w:val="0"/>'),
  level(0, 'chineseCounting', '第%1课') + level(1, 'decimal', '%1.%2', '<w:isLgl/>'),
]
const restart = '<w:lvlOverride w:ilvl="0"><w:startOverride w:val="1"/></w:lvlOverride>'
const numbering = `<w:numbering xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main">${drafts
  .map((levels, at) => `<w:abstractNum w:abstractNumId="${at}">${levels}</w:abstractNum>`)
  .join('')}${[0, 1, 2, 0]
  .map(
    (draft, at) =>
      `<w:num w:numId="${at + 1}"><w:abstractNumId w:val="${draft}"/>${at === 3 ? restart : ''}</w:num>`,
  )
  .join('')}</w:numbering>`
const styles = `<w:style w:type="paragraph" w:styleId="ListNumber"><w:name w:val="List Number"/><w:pPr><w:numPr><w:numId w:val="1"/></w:numPr></w:pPr></w:style>
  <w:style w:type="paragraph" w:styleId="Own"><w:name w:val="Own"/><w:basedOn w:val="ListNumber"/></w:style>`

/** A line is "list.level text", "Style text" or both. */
async function textOfWord(lines: readonly string[]): Promise<string> {
  const paragraphs = lines.map((line) => {
    if (line === 'table')
      return '<w:tbl><w:tr><w:tc><w:p><w:r><w:t>in a table</w:t></w:r></w:p></w:tc></w:tr></w:tbl>'
    const [, list, at, style, text] = /^(?:(\d)\.(\d))?(\w*) (.*)$/.exec(line) ?? []
    const place = list ? `<w:numPr><w:ilvl w:val="${at}"/><w:numId w:val="${list}"/></w:numPr>` : ''
    return `<w:p><w:pPr><w:pStyle w:val="${style}"/>${place}</w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`
  })
  const parts: Readonly<Record<string, (xml: string) => string>> = {
    '/word/document.xml': (xml) => xml.replace(/(?<=<w:body>).*(?=<\/w:body>)/s, paragraphs.join('')),
    '/word/numbering.xml': () => numbering,
    '/word/styles.xml': (xml) => xml.replace('</w:styles>', `${styles}</w:styles>`),
  }
  const file = Object.entries(parts).reduce<Buffer>(
    (whole, [name, change]) => rewritten(whole, [name], change),
    await officeFile('1. a', 'docx'),
  )
  return materialFrom('docx', await readOffice(file, 'docx'))
    .passages.map(({ text }) => text)
    .join('\n\n')
}

test('lists of a Word file have the marks that Word shows', async () => {
  const cases: readonly (readonly [what: string, lines: readonly string[], text: string])[] = [
    [
      'by style, by paragraph, and on behind a text',
      ['ListNumber 补充词语。', '1.0 选择读音。', ' 提示:第3题见课本。', 'Own 写出反义词。'],
      '1. 补充词语。\n\n2. 选择读音。\n\n提示:第3题见课本。\n\n3. 写出反义词。',
    ],
    [
      'letters and bullets within a point',
      ['1.0 Which is red?', '1.1 Grass', '1.1 Roses', '1.2 most of them', '1.0 Why?', '1.1 Light'],
      '1. Which is red?  \n    A. Grass  \n    B. Roses\n    - most of them\n\n2. Why?  \n    A. Light',
    ],
    [
      'Chinese numbers, and questions that count on below the next one',
      ['2.0 填空。', '2.1 春眠', '2.1 处处', '2.0 默写。', '2.1 静夜思'],
      '一、填空。\n\n1. 春眠\n\n2. 处处\n\n二、默写。\n\n3. 静夜思',
    ],
    [
      'a point behind a table, which is no part of it',
      ['1.0 a', 'table', '1.1 b', '1.0 c'],
      '1. a\n\n| in a table |\n| --- |\n\nA. b\n\n2. c',
    ],
    [
      'several numbers',
      ['3.0 春天。', '3.1 寻找。', '3.0 柳树。', '3.1 桃花。'],
      '第一课 春天。\n\n1.1 寻找。\n\n第二课 柳树。\n\n2.1 桃花。',
    ],
    [
      'a list that begins again, directly below another',
      ['1.0 a', '1.0 b', '4.0 c', '4.0 d'],
      '1. a\n\n2. b\n\n1\\. c\n\n2. d',
    ],
    [
      'none, where the number was taken away',
      ['ListNumber a', '0.0ListNumber b', 'ListNumber c'],
      '1. a\n\nb\n\n2. c',
    ],
    ['a level of the list that the style names', ['ListNumber a', '0.1ListNumber b'], '1. a  \n    A. b'],
  ]
  for (const [what, lines, text] of cases) assert.equal(await textOfWord(lines), text, what)
})

test('numbers and lines are kept by other programs’ files, too', async () => {
  const markdown =
    'Roses are red,  \nviolets are blue.\n\n1. One\n2. Two\n   - more\n3. Three\n\n| a | b |\n| - | - |\n| c<br>d | e |'
  for (const format of ['docx', 'odt', 'rtf', 'epub'] as const) {
    const { passages } = materialFrom(format, await readOffice(await officeFile(markdown, format), format))
    assert.equal(
      passages[0]?.text,
      'Roses are red,  \nviolets are blue.\n\n1. One\n\n2. Two\n    - more\n\n3. Three\n\n| a | b |\n| --- | --- |\n| c<br>d | e |',
      format,
    )
  }
})
