import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type MarkdownToken, readMarkdown } from './read_markdown.ts'

function formulasIn(tokens: readonly MarkdownToken[]): string[] {
  return tokens.flatMap((token) => {
    if (token.type === 'formula')
      return [`${'isDisplayed' in token && token.isDisplayed ? '!' : ''}${'tex' in token && token.tex}`]
    return 'tokens' in token ? formulasIn(token.tokens ?? []) : []
  })
}

test('formulas are found in all ways of writing them, and sums of money are none', () => {
  const cases: readonly [text: string, formulas: readonly string[]][] = [
    ['Here $a_1 + b$ and \\(c\\).', ['a_1 + b', 'c']],
    ['$$\nx^2\n$$', ['!x^2']],
    ['Before\n\n\\[ y = 1 \\]\n\nafter $$z$$ it', ['!y = 1', '!z']],
    ['It costs $5 and $10, or $ 3 and $ 4.', []],
    ['`$code$` and \\$escaped\\$', []],
  ]
  for (const [text, expected] of cases) assert.deepEqual(formulasIn(readMarkdown(text)), expected, text)
})

test('a text that nests without end is still shown', () => {
  const text = '>'.repeat(20_000)
  assert.ok(readMarkdown(text).length > 0)
})
