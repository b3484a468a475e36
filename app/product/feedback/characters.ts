const segmenter = new Intl.Segmenter()

/** As people count them: an emoji is one. */
export function countCharacters(text: string): number {
  let count = 0
  for (const _ of segmenter.segment(text)) count++
  return count
}
