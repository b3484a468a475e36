/** A condition on rows with a title and an address, and the values for its places. */
interface Condition {
  readonly sql: string
  readonly patterns: readonly string[]
}

const mostWords = 8

/** Every word stands in the title or in the address. There is no index: a look at 100,000 rows takes 30 ms. */
export function holdsWords(words: readonly string[]): Condition {
  const each = words
    .slice(0, mostWords)
    .map((word) =>
      anyOf([
        urlLike(`%${escaped(encodeURI(word.toWellFormed()))}%`),
        ...withCapital(word).map((form) => ({ sql: like('title'), patterns: [`%${escaped(form)}%`] })),
      ]),
    )
  return {
    sql: each.map(({ sql }) => sql).join(' AND '),
    patterns: each.flatMap(({ patterns }) => patterns),
  }
}

export function anyOf(conditions: readonly Condition[]): Condition {
  return {
    sql: `(${conditions.map(({ sql }) => sql).join(' OR ')})`,
    patterns: conditions.flatMap(({ patterns }) => patterns),
  }
}

export function urlLike(pattern: string): Condition {
  return { sql: like('url'), patterns: [pattern] }
}

const like = (column: string) => `${column} LIKE ? ESCAPE '\\'`

export function escaped(text: string): string {
  return text.replace(/[\\%_]/g, '\\$&')
}

/** SQLite knows capitals only among the 26 letters of English. */
function withCapital(word: string): string[] {
  const capital = word.charAt(0).toUpperCase() + word.slice(1)
  return /^[ -~]*$/.test(word) || capital === word ? [word] : [word, capital]
}
