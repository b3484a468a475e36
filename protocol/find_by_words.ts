import { typedLetters } from './searched_text.ts'

/**
 * Those with these words in one of their texts, or else those that have each of them somewhere there: whoever types
 * "page 17" does not want page 117 too.
 */
export function findByWords<Item>(
  items: readonly Item[],
  query: string,
  textsOf: (item: Item) => readonly string[],
): readonly Item[] {
  const phrase = query.trim()
  if (phrase === '') return items
  const read = items.map((item) => ({ item, typed: textsOf(item).map(typedLetters) }))
  const findAll = (wanted: readonly string[]) => {
    const forms = wanted.map(formsOf)
    return read.filter(({ typed }) => haveAll(typed, forms)).map(({ item }) => item)
  }
  const words = phrase.split(/\s+/)
  for (const wanted of [[phrase], words, words.flatMap(chineseWordsIn)]) {
    const found = findAll(wanted)
    if (found.length > 0) return found
  }
  return []
}

/** Whether each of the words stands in one of the texts. */
export function haveWords(texts: readonly string[], words: string): boolean {
  return haveAll(texts.map(typedLetters), words.trim().split(/\s+/).map(formsOf))
}

function haveAll(typed: readonly string[], wanted: readonly (readonly string[])[]): boolean {
  return wanted.every((forms) => typed.some((text) => forms.some((form) => text.includes(form))))
}

/** In addresses letters stand as their codes. */
function formsOf(words: string): readonly string[] {
  return [words, encodeURI(words.toWellFormed())].map(typedLetters)
}

/** Nobody types spaces between them. One that only joins the others may be missing elsewhere. */
export function chineseWordsIn(text: string): readonly string[] {
  if (!/\p{Script=Han}{2}/u.test(text)) return [text]
  const parts = Array.from(new Intl.Segmenter('zh', { granularity: 'word' }).segment(text))
  const words = parts.flatMap(({ segment, isWordLike }) => (isWordLike && segment !== '的' ? segment : []))
  return words.length > 0 ? words : [text]
}
