import { holdsWords } from '../history/words_of_pages.ts'
import { matchStrength } from './match_strength.ts'
import type { SuggestionSource } from './suggestion_source.ts'

/** Whoever saved a page wants it back: it counts as much as one that is visited daily. */
const habit = 7
const mostPages = 200

export const savedPages: SuggestionSource = (query, core) => {
  const { sql, patterns } = holdsWords(query.words)
  const pages = core
    .db()
    .all<{ url: string; title: string }>(
      `SELECT url, title FROM bookmark_node WHERE url IS NOT NULL AND ${sql} ORDER BY created_at_ms DESC LIMIT ${mostPages}`,
      ...patterns,
    )
  return pages.flatMap(({ url, title }) => {
    const strength = matchStrength(query, { url, title, habit })
    return strength === undefined ? [] : [{ kind: 'navigate', target: url, title, strength }]
  })
}
