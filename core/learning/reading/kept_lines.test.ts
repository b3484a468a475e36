import assert from 'node:assert/strict'
import { test } from 'node:test'
import { withLinesKept } from './kept_lines.ts'
import { readPlainText } from './read_text.ts'

const kept = '  \n'
const prose = [
  'The tide rises and falls twice a day because the moon pulls at the sea and',
  'the earth turns below it. Where a bay is narrow the water has no room, and',
  'it climbs higher there.',
]

test('lines that their author has ended stay lines, and those that a program has wrapped flow', () => {
  const chinese =
    '潮水每天涨落两次，因为月亮牵引着海水，而地球在它下面转动。海湾狭窄的地方，水无处可去，于是涨得更高。'
  const cases: readonly (readonly [what: string, written: readonly string[], read: string])[] = [
    ['a poem', ['春晓', '春眠不觉晓,', '处处闻啼鸟。'], `春晓${kept}春眠不觉晓,${kept}处处闻啼鸟。`],
    [
      'long verses',
      [
        'Shall I compare thee to a summer’s day?',
        'Thou art more lovely and more temperate:',
        'Rough winds do shake the darling buds of May,',
      ],
      `Shall I compare thee to a summer’s day?${kept}Thou art more lovely and more temperate:${kept}Rough winds do shake the darling buds of May,`,
    ],
    ['wrapped prose', prose, prose.join('\n')],
    [
      'narrow prose',
      ['Running the first of them twice still rebuilt some files,', 'which took its time.'],
      'Running the first of them twice still rebuilt some files,\nwhich took its time.',
    ],
    ['wrapped Chinese', [chinese.slice(0, 36), chinese.slice(36)], chinese],
    ['an address above prose', ['Dear reader,', ...prose], `Dear reader,${kept}${prose.join('\n')}`],
    [
      'points, one of them wrapped',
      ['- Tides', `- ${prose[0]}`, `  ${prose[1]}`, '- Wind'],
      `- Tides\n- ${prose[0]}\n  ${prose[1]}\n- Wind`,
    ],
    [
      'paragraphs without empty lines',
      ['小马过河', '　　有一天。', '　　老马说。'],
      '小马过河\n\n　　有一天。\n\n　　老马说。',
    ],
    ['a numbered list', ['1. Tide', '2. Wind'], '1. Tide\n2. Wind'],
    ['a number that goes on from elsewhere', ['提示', '2. 桃花'], `提示${kept}2. 桃花`],
    ['a table', ['| a | b |', '| - | - |', '| c | d |'], '| a | b |\n| - | - |\n| c | d |'],
    ['a listing', ['```', 'a = 1', 'b = 2', '```'], '```\na = 1\nb = 2\n```'],
  ]
  for (const [what, written, read] of cases) assert.equal(withLinesKept(written.join('\n')), read, what)
})

test('a wrapped text without empty lines is no heap of paragraphs', () => {
  const { blocks } = readPlainText(['Tides', ...prose, ...prose].join('\n'))
  assert.deepEqual(
    blocks.map(({ text }) => text),
    ['Tides', prose.join('\n'), prose.join('\n')],
  )
})
