import { isChapterHeading } from './chapter_heading.ts'
import { flowingLines } from './kept_lines.ts'
import { withNumberedHeadings } from './numbered_headings.ts'
import type { Block, ReadBlocks } from './read_material.ts'

/** Signs that are frequent in a language, and rare in what another character set makes of its bytes. */
const characterSets: readonly [name: string, frequent: RegExp][] = [
  ['gb18030', /[的一是不了在人有我他这中大来上国和地到]/g],
  ['big5', /[的一是不了在人有我他這中大來上國和地到]/g],
  ['shift_jis', /[のにをはがでとしてたいる]/g],
  ['euc-kr', /[이다는에의을를가은한고]/g],
]

/** Old files say nowhere in which character set they were written. */
export function decodeText(bytes: Uint8Array): string {
  const [first, second] = bytes
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le').decode(bytes)
  if (first === 0xfe && second === 0xff) return new TextDecoder('utf-16be').decode(bytes)
  const asUtf8 = decodeStrictly('utf-8', bytes)
  if (asUtf8 !== undefined) return asUtf8
  const likely = characterSets
    .map(([name, frequent]) => {
      const text = decodeStrictly(name, bytes) ?? ''
      const foreign = text.match(/[^ -~\s]/g)?.length ?? 0
      return { text, share: foreign === 0 ? 0 : (text.match(frequent)?.length ?? 0) / foreign }
    })
    .sort((one, other) => other.share - one.share)[0]
  return likely && likely.share > 0.03 ? likely.text : new TextDecoder('windows-1252').decode(bytes)
}

function decodeStrictly(characterSet: string, bytes: Uint8Array): string | undefined {
  try {
    return new TextDecoder(characterSet, { fatal: true }).decode(bytes)
  } catch {
    return undefined
  }
}

export function readPlainText(text: string): ReadBlocks {
  const lines = linesOf(text)
  const isLoose = lines.some((line, at) => line.trim() === '' && at > 0 && at < lines.length - 1)
  const paragraphs = isLoose ? text.split(/\r?\n\s*\n/) : paragraphsWithin(lines)
  const blocks = paragraphs.map((paragraph): Block => {
    return { text: paragraph, ...(isChapterHeading(paragraph) && { level: 1 }) }
  })
  return { blocks: withNumberedHeadings(blocks), unitKind: 'lines', unitCount: lines.length }
}

/** Where no line is empty, each is a paragraph, unless it goes on. */
function paragraphsWithin(lines: readonly string[]): readonly string[] {
  const flowing = flowingLines(lines)
  const paragraphs: string[] = []
  for (const [at, line] of lines.entries())
    if (flowing.has(at)) paragraphs[paragraphs.length - 1] += `\n${line}`
    else paragraphs.push(line)
  return paragraphs
}

/** A line above others that underline it. A point or a row of a table is none. */
const isTitle = /^ {0,3}(?![-*+>|] |\d+[.)] )[^|]{1,500}$/
/** Where programs put a table of contents. */
const isContents = /^\s*\[{1,2}toc\]{1,2}\s*$/i
const longestFrontMatter = 100

/** Names and dates for the program that the notes were written in. */
function frontMatterOf(lines: readonly string[]): readonly string[] {
  if (lines[0]?.trim() !== '---') return []
  const end = lines.slice(1, longestFrontMatter).findIndex((line) => /^(?:---|\.\.\.)\s*$/.test(line))
  const matter = lines.slice(0, end + 2)
  return end > 0 && matter.some((line) => /^[\w-]+:/.test(line)) ? matter : []
}

/** A text that begins without a heading bears the title that its program has for it. */
function titled(blocks: readonly Block[], matter: readonly string[]): readonly Block[] {
  const [text] = matter.flatMap((line) => /^title:\s*["']?(\S.{0,90}?)["']?\s*$/.exec(line)?.[1] ?? [])
  const isNamed = blocks.find((block) => block.text.trim() !== '')?.level !== undefined
  return text === undefined || isNamed
    ? blocks
    : [{ text, level: Math.min(6, ...blocks.map(({ level = 6 }) => level)) }, ...blocks]
}

/** It may begin behind the mark of a point. One that ends in its own line is a word. */
const fenceMark = /^\s*(?:(?:[-*+>]|\d{1,2}[.)])\s+)*(`{3,}(?!.*`)|~{3,})/

/** Its marks stay, as lessons are written in it too. What is longer than some lines is no heading. */
export function readMarkdown(text: string): ReadBlocks {
  const blocks: Block[] = []
  let paragraph: string[] = []
  let fence: string | undefined
  const end = () => {
    blocks.push({ text: paragraph.join('\n') })
    paragraph = []
  }
  const lines = linesOf(text)
  const matter = frontMatterOf(lines)
  let isInFormula = false
  for (const written of lines.slice(matter.length)) {
    // Chinese paragraphs are indented with them.
    const line =
      fence === undefined
        ? withoutTex(withoutWikiLinks(isInFormula ? written : withSignsOfFormula(written)))
            .replace(/^(?:&(?:emsp|ensp|nbsp);)+/, '')
            .replace(/&(?:emsp|ensp|nbsp);/g, ' ')
        : written
    if (fence === undefined && written.split('$$').length % 2 === 0) isInFormula = !isInFormula
    const [, underline] = /^ {0,3}(=|-)\1*\s*$/.exec(line) ?? []
    const [, mark] = fenceMark.exec(line) ?? []
    const [, signs, words = ''] = /^ {0,3}(#{1,6})\s+(.{1,500})$/.exec(line) ?? []
    const heading = withoutClosingSigns(words)
    if (fence !== undefined) {
      paragraph.push(line)
      if (mark?.startsWith(fence)) fence = undefined
    } else if (signs && heading) {
      end()
      blocks.push({ text: withoutMarks(heading), level: signs.length })
    } else if (underline && paragraph.length === 1 && isTitle.test(paragraph[0] as string)) {
      blocks.push({ text: withoutMarks(paragraph[0] as string), level: underline === '=' ? 1 : 2 })
      paragraph = []
    } else if (line.trim() === '' || isContents.test(line)) {
      end()
    } else {
      fence = mark
      paragraph.push(line)
    }
  }
  end()
  return { blocks: titled(blocks, matter), unitKind: 'lines', unitCount: lines.length }
}

/** Notes that know each other name the other one first, then what is read: "[[Waves#High|high waves]]". Pictures stay behind. */
const withoutWikiLinks = (line: string) =>
  line
    .replace(/!\[\[[^\]]{1,200}\]\]/g, '')
    .replace(/\[\[(?:[^\]|]{1,200}\|)?([^\]|]{1,200})\]\]/g, (_, shown: string) =>
      shown.replace(/(?<=.)#/, ' · '),
    )

const texSpace =
  /(\$[^$]*\$)|\\,|(?<=\p{Script=Han})~(?=\p{Script=Latin})|(?<=\p{Script=Latin})~(?=\p{Script=Han})/gu
/** Texts that were written for TeX have its spaces beside foreign words, and remarks behind a sentence. */
const withoutTex = (line: string) =>
  line
    .replace(texSpace, (_, formula: string | undefined) => formula ?? ' ')
    .replace(/(?<=[。！？])\s+%.*$|<!--.*?-->/g, '')

/** TeX needs none around a formula that stands in lines of its own. */
const withSignsOfFormula = (line: string) =>
  line
    .replace(/^\s*(?=\\begin\{(?:align|equation|gather)\*?\})/, '$$$$')
    .replace(/(?<=\\end\{(?:align|equation|gather)\*?\})\s*$/, '$$$$')

/** Titles are shown where no mark is understood. */
function withoutMarks(heading: string): string {
  const plain = heading
    .replace(/!?\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/\$([^$]+)\$/g, (_, formula: string) => formula.replace(/\\(?=[a-z])|[{}]/g, ''))
    .replace(/(\*\*|__|`|(?<!\w)[*_])(\S|\S.*?\S)\1(?!\w)/g, '$2')
    .replace(/\\(?=[[\]*_`])/g, '')
    .replace(/<[^>]+>|\s*\{#[\w-]+\}$/g, '')
    .trim()
  return plain || heading
}

/** Without a pattern, which would look for the end from each blank and each sign anew. */
function withoutClosingSigns(heading: string): string {
  let end = heading.trimEnd().length
  while (heading[end - 1] === '#') end--
  return heading.slice(0, end).trimEnd()
}

function linesOf(text: string): string[] {
  return text.replace(/\r?\n$/, '').split(/\r\n?|\n/)
}
