/** Shorter paragraphs are captions, teasers and remarks. */
const shortest = 140
const enough = 20
/** What is said with one character where others need a few letters. */
const ideographs = /[\u3040-\u9fff\uac00-\ud7af]/
const lettersPerIdeograph = 2.5

/** Whether a page probably has an article, from the length of its paragraphs alone. */
export function looksLikeArticle(page: Document): boolean {
  let score = 0
  for (const paragraph of page.querySelectorAll<HTMLElement>('p, pre, div:has(> br)')) {
    const text = paragraph.textContent.trim()
    const length = text.length * (ideographs.test(text.slice(0, 40)) ? lettersPerIdeograph : 1)
    if (length <= shortest) continue
    if (paragraph.closest('li, nav, footer, aside, form, [hidden], [aria-hidden="true"]')) continue
    score += Math.sqrt(length - shortest)
    if (score > enough) return true
  }
  return false
}
