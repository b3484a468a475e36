import type { Block } from './read_material.ts'

const chapter =
  /^(?:第\s*[\d零〇一二三四五六七八九十百千]+\s*(?:[章节節篇回部卷讲講课課]|单元|部分|专题)(?!\s*[，。、,的]|[为中将])[^。！？，；]{0,40}|(?:实验|實驗|专题|模块|项目)\s*[\d一二三四五六七八九十]{1,3}(?:\s*[：:、.．]\s*|\s+)[^。！？，,]{1,40}|(?:前\s*言|引\s*言|绪\s*论|序\s*言))$/
const englishChapter =
  /^(?:chapter|lecture|lesson|unit|module|part|lab) (?:\d{1,3}|[ivxlc]{1,6})(?:[.:]?$|(?:\s*[:.–—-]\s*|\s+(?=["“\p{Lu}])).{1,60}(?<![.,;])$)/u

/** In a table of contents. */
const leadsToPage = /(?:\t|[.…·]{3,}\s*)\d{1,3}$/

/** Where a file says nothing of its headings, their words do. */
export function isChapterHeading(line: string): boolean {
  const text = line.trim()
  if (leadsToPage.test(text)) return false
  // Capitals tell a title from a sentence: "Part 3 shows …".
  const opening = /^\S+ \S+/.exec(text)?.[0] ?? ''
  return chapter.test(text) || englishChapter.test(opening.toLowerCase() + text.slice(opening.length))
}

const numberAlone =
  /^(?:(?:chapter|lecture|lesson|unit|module|part|week) (?:\d{1,3}|[ivxlc]{1,6})|第\s*[\d一二三四五六七八九十百]{1,4}\s*[章节節讲講课課])[.:：]?$/i
const longestName = 90
/** Two words may be a person. */
const chapterName =
  /^(?=.*(?:\S+ ){2}\S|.*\p{Script=Han}{5})[\p{Lu}\p{Script=Han}][^\n.。!！;；|=@\d]{3,}(?<![:：,，])$/u

/** "Chapter 8" says little. What it is about stands below, in a line of its own. */
export function withNamedChapters(blocks: readonly Block[]): readonly Block[] {
  const texts = blocks.filter(({ text }) => text.trim() !== '')
  const names = new Map(
    texts.flatMap((block, at) => {
      const next = texts[at + 1]
      const isNumber = block.level !== undefined && numberAlone.test(block.text.trim())
      const isNamed =
        isNumber &&
        next !== undefined &&
        next.page === block.page &&
        next.text.length <= longestName &&
        chapterName.test(next.text.trim()) &&
        !isChapterHeading(next.text)
      return isNamed ? [[block, next] as const] : []
    }),
  )
  const taken = new Set(names.values())
  return names.size === 0
    ? blocks
    : blocks
        .filter((block) => !taken.has(block))
        .map((block) => {
          const name = names.get(block)
          return name
            ? {
                ...block,
                text: `${block.text.trim().replace(/[.:：]$/, '')}${/\p{Script=Han}/u.test(block.text) ? ' ' : ': '}${name.text.trim()}`,
              }
            : block
        })
}
