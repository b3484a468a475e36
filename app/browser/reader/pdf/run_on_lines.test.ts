import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type LineEnd, lineEnds } from './run_on_lines.ts'

/** Ten points large, with the width that their signs have. Blanks before a line indent it. */
const printed = (lines: readonly string[], size = 10) =>
  lines.map((line, at) => {
    const str = line.trimStart()
    const left = 50 + size * (line.length - str.length)
    const width = size * str.replace(/[!-~]{2}/g, '.').length
    return [{ str, transform: [size, 0, 0, size, left, 700 - 1.6 * size * at], width, height: size }]
  })

/** Twenty signs wide, and around what the cases are about. */
const full = ['为集中阐释案件中的法律适用而展现的各技。', '为集中阐释案件中的法律适用而展现的各技。']

const cases: [what: string, lines: readonly string[], joined: readonly number[]][] = [
  [
    'a paragraph, also where a number or a foreign word had no room',
    [
      '  为集中阐释案件中的法律适用，展现各技',
      '术领域审查的最新实践，铜网的孔径约为',
      '0.3-1.0mm，丝径小，散热好，适用于LED',
      '照明。',
      '  以该条款作为无效理由的，应当举证。',
    ],
    [0, 1, 2],
  ],
  [
    'a heading that isn’t full',
    ['一、诚实信用原则与举证责任的说明', '以该条款作为无效理由的，请求人应当承担。'],
    [],
  ],
  [
    'an indented paragraph after a full line',
    ['以该条款作为无效理由的，请求人应当承担责', '  任何人不得妨害。'],
    [],
  ],
  ['items of a list', ['请求人应当提交下列各项证明文件以及说明书', '（二）任何一方的证明', '2. 证明'], []],
  [
    'a paragraph below a single line that stands out further',
    ['以该条款作为无效理由的，请求人应当承担举证责任。', '以该条款作为无效理由的，请求人应当承担责', '任。'],
    [1],
  ],
  ['entries of a form', ['销售方名称：北京文达办公用品有限责任公司', '开户行：中国建设银行'], []],
  ['addresses', ['北京市海淀区北四环西路九号银谷大厦', '国家知识产权局', '100088 北京'], []],
  ['what a page is about, with its number', ['审查意见的答辩理由以及说明 ......... 5', '附录二'], []],
  ['quotations in English', ['the “Title Page of the whole work here”', '“History” section'], []],
]

const paper = { left: 0, right: 1000 }
const placesOf = (kind: LineEnd, ends: readonly LineEnd[]) =>
  ends.flatMap((end, at) => (end === kind ? [at] : []))

test('only what runs on in Chinese is one line with the next', () => {
  const wrapped = (lines: Parameters<typeof lineEnds>[0]) => placesOf('wrapped', lineEnds(lines, paper))
  for (const [what, lines, joined] of cases)
    assert.deepEqual(wrapped(printed([...lines, ...full])), joined, what)
  const [long = [], next = []] = printed(['以该条款作为无效理由的，请求人应当承担责', '任。'])
  const cells = long.map((piece) => ({ ...piece, str: '承担责任', width: 40 }))
  const far = cells.map((piece) => ({ ...piece, transform: piece.transform.with(4, 210) }))
  const number = cells.map((piece) => ({ ...piece, str: '[0003]', width: 30 }))
  const joined = (...line: typeof long) => wrapped([line, next, ...printed(full)])
  assert.deepEqual(joined(...cells, ...far), [], 'a row of a table')
  assert.deepEqual(joined(...number, ...far), [0], 'a paragraph with a number')
})

test('on a letter with a single full line, the margins tell which lines end where their author wants it', () => {
  const letter = printed([
    '关于合同第二条的通知',
    '双方同意，租金的支付方式和期限依照本合同',
    '第三条的规定。',
    '第四条 押金',
    '（一）押金为一个月的租金',
    'A．退还',
  ])
  const ends = lineEnds(letter, { left: 0, right: 300 })
  assert.deepEqual([placesOf('wrapped', ends), placesOf('meant', ends)], [[1], [0, 2, 3, 4]])
})
