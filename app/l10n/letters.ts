/**
 * As people see them: an emoji is one. A segmenter costs nothing but for the first one, which takes 10 ms: made beforehand,
 * it would hold up every start.
 */
export function lettersOf(text: string): IteratorObject<string, undefined> {
  return Iterator.from(new Intl.Segmenter().segment(text)).map(({ segment }) => segment)
}

export const countLetters = (text: string): number => lettersOf(text).reduce((count) => count + 1, 0)
