import { isOnSites } from '../../../protocol/agent_sites.ts'
import type { ReadableDb } from '../../runtime/database.ts'
import { knownAddresses, plainAddress, questionsOf } from '../web/known_addresses.ts'
import { isOfPerson } from '../web/own_addresses.ts'

/** `ask`: the person decides. */
export type OpeningRule = 'yes' | 'ask' | 'no'

/**
 * Whether a run may lead a tab to an address. One that a model has put together could carry away what it has read, so
 * it has to be known letter by letter, or to be no more than a site.
 */
export function mayOpen(
  db: ReadableDb,
  address: string,
  { thread, sites }: { readonly thread: number; readonly sites: readonly string[] },
): OpeningRule {
  const plain = plainAddress(address)
  if (plain === undefined) return 'no'
  if (isOnSites(plain, sites)) return 'yes'
  const source = knownAddresses(db, thread).get(plain)
  if (source === 'person' || source === 'search' || isOfPerson(db, plain)) return 'yes'
  const { hostname, pathname, search } = new URL(plain)
  const isWholeSite = pathname === '/' && search === ''
  if (isWholeSite && isNamed(hostname, questionsOf(db, thread))) return 'yes'
  return source === 'page' || isWholeSite ? 'ask' : 'no'
}

/** People say "Wikipedia" and mean `en.wikipedia.org`. */
function isNamed(host: string, questions: readonly string[]): boolean {
  const [name = ''] = host.replace(/^(www|[a-z]{2})\./, '').split('.')
  const words = questions.flatMap((question) => question.toLowerCase().split(/[^\p{L}\p{N}-]+/u))
  return name.length > 2 && words.includes(name)
}
