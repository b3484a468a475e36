const mostCharacters = 200

/** Nobody looks for a whole passage that they have marked. */
export function wordsToFind(selected: string): string {
  const words = selected.trim()
  return words.length <= mostCharacters && !/[\n\r\u2028\u2029]/.test(words) ? words : ''
}
