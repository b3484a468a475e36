const chapter =
  /^(?:第\s*[\d零〇一二三四五六七八九十百千]+\s*(?:[章节節篇回部卷讲講课課]|单元|部分)(?!\s*[，。、,的为中将])[^。！？，；]{0,40}|(?:实验|實驗|专题|模块|项目)\s*[\d一二三四五六七八九十]{1,3}(?:\s*[：:、.．]\s*|\s+)[^。！？，,]{1,40}|(?:前\s*言|引\s*言|绪\s*论|序\s*言))$/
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
