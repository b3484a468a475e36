/** What lines of print usually hold, and the longest of them. Paragraphs come in all lengths. */
const usualLength = { min: 24, max: 130 }
const longestPrinted = 200
/** A line that ends sooner is the last one of its paragraph. */
const filledShare = 0.75

const ideograph = /[\u3000-\u9fff\uff00-\uffef]$/

/**
 * The paragraphs of a text. One that was printed, such as that of a PDF, ends each of its lines, and leaves one empty where
 * something else begins for certain.
 */
export function paragraphsOf(text: string): readonly string[] {
  const lines = text.split(/\n+/)
  // What stands apart is whole already.
  const printed = text.split(/\n{2,}/).flatMap((part) => (part.includes('\n') ? part.split('\n') : []))
  const lengths = printed.map((line) => line.length).sort((one, other) => one - other)
  const usual = lengths[Math.floor(lengths.length * 0.8)] ?? 0
  const isUsual = usual >= usualLength.min && usual <= usualLength.max
  if (printed.length <= 5 || !isUsual) return lines
  const paragraphs: string[] = []
  let isOpen = false
  for (const line of text.split('\n')) {
    if (line === '') {
      isOpen = false
      continue
    }
    const before = paragraphs.at(-1)
    if (isOpen && before !== undefined) paragraphs[paragraphs.length - 1] = joined(before, line)
    else paragraphs.push(line)
    isOpen = line.length >= usual * filledShare && line.length <= longestPrinted
  }
  return paragraphs
}

function joined(before: string, next: string): string {
  const isDivided = /\p{Ll}-$/u.test(before) && /^\p{Ll}/u.test(next)
  if (isDivided) return before.slice(0, -1) + next
  return ideograph.test(before) ? before + next : `${before} ${next}`
}
