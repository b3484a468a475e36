import { Marked, type Token, type Tokens } from 'marked'
import { DocumentBlock } from '../../../protocol/learning/service.ts'
import { chineseHooks, chineseTokenizer } from '../../../protocol/markdown/chinese_tokenizer.ts'

const { of } = DocumentBlock

/** Not a sum of money. */
const formula = /\$(?=\S)(?:\\.|[^\\$\n])*?[^\s\\$]\$(?!\d)/

/** Nor commands of those that are written in another way. */
export const withoutFormulas = (text: string) =>
  text.replace(new RegExp(formula, 'g'), ' ').replace(/\\[a-z]{2,}/gi, ' ')

/** What stands in a formula is no mark of ours. */
const reader = new Marked({
  extensions: [
    {
      name: 'formula',
      level: 'inline',
      start: (text) => text.search(formula),
      tokenizer(text) {
        const found = formula.exec(text)
        return found?.index === 0 ? { type: 'formula', raw: found[0], text: found[0] } : undefined
      },
    },
  ],
})

reader.use({ tokenizer: chineseTokenizer, hooks: chineseHooks })

/** For people who compare: the words without their marks. */
export function blocksOfMarkdown(text: string): readonly DocumentBlock[] {
  try {
    return reader.lexer(text).flatMap(blocksOf)
  } catch {
    // Thousands of nested quotes are too deep for it.
    return [of.paragraph({ text })]
  }
}

/** Where marks would be seen. Tables and listings stay out. */
export function wordsOfMarkdown(text: string): string {
  return blocksOfMarkdown(text)
    .flatMap((block) => (block.tag === 'paragraph' || block.tag === 'heading' ? [block.text] : []))
    .join('\n\n')
}

/** What somebody sees first of it, in one line. */
export function openingOf(text: string): string {
  const [first] = blocksOfMarkdown(text)
  if (!first) return ''
  switch (first.tag) {
    case 'table':
      return (first.rows[0] ?? []).filter((cell) => cell.trim() !== '').join(' · ')
    case 'code':
    case 'formula':
      return firstLine(first.source)
    default:
      return firstLine(withoutMark(first.text))
  }
}

/** Of a point. */
export const withoutMark = (text: string) => text.replace(/^(?:•|\d{1,9}\.) /, '')

const firstLine = (text: string) => text.trim().split('\n')[0] ?? ''

function blocksOf(token: Token): readonly DocumentBlock[] {
  const { type } = token
  if (type === 'space' || type === 'hr' || type === 'def') return []
  if (type === 'heading') return [of.heading({ level: token.depth, text: wordsOf(token) })]
  if (type === 'code') return [of.code({ language: token.lang || undefined, source: token.text })]
  if (type === 'table') {
    const { header, rows } = token as Tokens.Table
    return [of.table({ headerRows: 1, rows: [header, ...rows].map((cells) => cells.map(wordsOf)) })]
  }
  if (type === 'list') {
    const { items, ordered, start } = token as Tokens.List
    return items.flatMap((item, at) => {
      // Others may name them.
      const mark = ordered ? `${Number(start) + at}.` : '•'
      const [below, own] = [true, false].map((isList) =>
        item.tokens.filter((part) => (part.type === 'list') === isList),
      ) as [Token[], Token[]]
      const text = wordsOf({ ...item, tokens: own })
      return [...(text.trim() ? [of.paragraph({ text: `${mark} ${text}` })] : []), ...below.flatMap(blocksOf)]
    })
  }
  if (type === 'html')
    return withoutTags(token.raw).trim() ? [of.paragraph({ text: withoutTags(token.raw).trim() })] : []
  const [, formula] = /^\s*\$\$((?:(?!\$\$)[\s\S])+)\$\$\s*$/.exec(token.raw) ?? []
  if (formula) return [of.formula({ notation: 'latex', source: formula.trim() })]
  return [of.paragraph({ text: wordsOf(token) })]
}

function wordsOf(token: Partial<Tokens.Generic>): string {
  // Whoever shows the words reads them as Markdown.
  if (token.type === 'br') return '  \n'
  if (token.type === 'html') return withoutTags((token.raw ?? '').replace(/^<br\s*\/?>/i, '\n'))
  return token.tokens ? token.tokens.map(wordsOf).join('') : (token.text ?? '')
}

/** Notes from other programs have them between their marks. Others, as in List<Item>, are text. */
const withoutTags = (text: string) =>
  text.replace(
    /<\/?(?:div|span|p|br|img|a|b|i|u|em|strong|sup|sub|font|center|details|summary|figure|figcaption|table|t[rdh]|tbody|thead|ul|ol|li|h[1-6]|hr|section|article|small|kbd|mark|picture|source|video|iframe|[a-z]+-[a-z-]+)\b[^>]*>|<!--[\s\S]*?-->/gi,
    '',
  )
