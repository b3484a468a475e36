import { continueAddress } from '../../protocol/address_completion.ts'
import { anyOf, escaped, holdsWords, urlLike } from '../history/words_of_pages.ts'
import type { Core } from '../runtime/core.ts'
import { aheadMs } from '../sync/tables.ts'
import { matchStrength, strengthOf } from './match_strength.ts'
import type { SuggestionQuery, SuggestionSource } from './suggestion_source.ts'

interface VisitedPage {
  readonly url: string
  readonly title: string
  readonly lastVisitedAt: number
  /** Visits, each counting less the longer ago the last one was. */
  readonly habit: number
}

const weekMs = 7 * 24 * 3600 * 1000
/** More than are shown, since one site may have many of them. */
const mostPages = 60

/** Pages and their sites are found together: the addresses are looked through once for each text. */
const found = new WeakMap<SuggestionQuery, readonly VisitedPage[]>()

function findPages(query: SuggestionQuery, core: Core): readonly VisitedPage[] {
  const known = found.get(query) ?? readPages(query, core)
  found.set(query, known)
  return known
}

function readPages({ text, words, atMs }: SuggestionQuery, core: Core): readonly VisitedPage[] {
  const beginnings = text.includes('://') ? [''] : ['https://', 'https://www.', 'http://', 'http://www.']
  const urls = beginnings.map((beginning) => escaped(beginning + text))
  const isWhole = anyOf(urls.map(urlLike))
  const begins = anyOf(urls.map((url) => urlLike(`${url}%`)))
  const holds = holdsWords(words)
  return core.db().all<VisitedPage>(
    `SELECT url, title, last_visited_at_ms - ${aheadMs} AS lastVisitedAt,
       visits / (1 + max(0, ? - last_visited_at_ms) / ${weekMs}.0) AS habit
     FROM visited_address WHERE ${holds.sql}
     ORDER BY ${isWhole.sql} DESC, ${begins.sql} DESC, habit DESC LIMIT ${mostPages}`,
    atMs,
    ...holds.patterns,
    ...isWhole.patterns,
    ...begins.patterns,
  )
}

export const visitedPages: SuggestionSource = (query, core) =>
  findPages(query, core).flatMap(({ url, title, lastVisitedAt, habit }) => {
    const strength = matchStrength(query, { url, title, habit })
    return strength === undefined ? [] : [{ kind: 'navigate', target: url, title, lastVisitedAt, strength }]
  })

/** Whoever begins to type the name of a site means its start, however far inside it their visits were. */
export const visitedSites: SuggestionSource = (query, core) => {
  const ofSites = Map.groupBy(findPages(query, core), ({ url }) => `${URL.parse(url)?.origin}/`)
  return [...ofSites].flatMap(([target, pages]) => {
    if (continueAddress(query.text, target) === undefined) return []
    const habit = pages.reduce((sum, page) => sum + page.habit, 0)
    return [{ kind: 'urlCompletion', target, title: '', strength: strengthOf('beginsAddress', habit) }]
  })
}
