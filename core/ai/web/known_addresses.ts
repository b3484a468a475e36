import type { ReadableDb } from '../../runtime/database.ts'

/**
 * The addresses that a conversation has come upon: in what the person wrote, and in what tools found. A model may open
 * no others, and none that a failure only repeats. Else a page could have it put what was said into an address, and so carry it away.
 */
export function knownAddresses(db: ReadableDb, thread: number): ReadonlySet<string> {
  const texts = db.all<{ question: string | null; output: string | null }>(
    `SELECT CASE view ->> 'role' WHEN 'user' THEN view ->> 'content' END AS question,
        CASE view ->> '$.operation.state.tag' WHEN 'succeeded' THEN tool_output END AS output
      FROM agent_item WHERE thread_number = ?`,
    thread,
  )
  const known = texts.flatMap(({ question, output }) => [
    ...addressesIn(question ?? ''),
    ...namesIn(question ?? ''),
    ...addressesIn(output ?? ''),
  ])
  return new Set(known.flatMap((each) => plainAddress(each) ?? []))
}

/** As it is asked for: without a place in the page. None for what is no page of the web. */
export function plainAddress(address: string): string | undefined {
  const url = URL.parse(address)
  if (!url || !['http:', 'https:'].includes(url.protocol) || url.username || url.password) return undefined
  url.hash = ''
  return url.href
}

const closing = /[.,;:!?'"*_)\]}>。，；：！？）】》」』、]+$/

/** With and without the marks behind them, which may be a part of either. */
function addressesIn(text: string): string[] {
  const found = text.match(/https?:\/\/[^\s<>"`]+/gi) ?? []
  return found.flatMap((each) => [each, each.replace(closing, '')])
}

/** People leave the beginning out. */
function namesIn(text: string): string[] {
  const found = text.match(/(?<![\w@/.:-])(?:[a-z\d-]+\.)+[a-z]{2,}(?:\/[^\s<>"`]*)?/gi) ?? []
  return found
    .flatMap((each) => [each, each.replace(closing, '')])
    .flatMap((name) => [`https://${name}`, `http://${name}`])
}
