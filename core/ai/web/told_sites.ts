import { getDomain } from 'tldts'
import { siteOf } from '../../../protocol/agent_sites.ts'
import type { Core } from '../../runtime/core.ts'
import { hasSeenPages, knowsMoreThan } from '../agent/sites_of_task.ts'
import { conversationOf } from '../threads/thread_rows.ts'
import { knownAddresses } from './known_addresses.ts'
import { isBookmark, isVisited } from './own_addresses.ts'

/** Who wants to go to an address, and for which question of the person. */
export interface Asking {
  readonly core: Core
  readonly threadNumber: number
  readonly shownAt: { readonly askedRunId: string }
}

interface Choice {
  readonly address: string
  readonly runId: string
  /** What its site learns by which one it is. None where nobody but the person or a search can have chosen it. */
  readonly bits: number | undefined
}

const mostChosen = 3
/** Four digits: a code for signing in has six. */
const mostBits = Math.log2(10_000)
/** What a search has found is read, and then opened for the person. */
const usualVisits = 2

/** By conversation, with all that assistants do for it. */
const chosen = new WeakMap<Core, Map<number, Choice[]>>()

/**
 * Whether a model may go to an address that it has come upon, or has to ask; none where it has made it up. What `page`
 * says holds for one that only a page has told.
 */
export function ruleOf(address: string, asking: Asking, page?: 'ask'): 'yes' | 'ask' | undefined {
  const { core, threadNumber } = asking
  const known = knownAddresses(core.threadDb(threadNumber), threadNumber)
  const source = known.get(address)
  if (source === 'person' || isBookmark(core, address)) return 'yes'
  if (source === 'search') return mayChoose(address, asking, { isFound: true }) ? 'yes' : 'ask'
  const ofPages = [...known].flatMap(([each, by]) => (by === 'page' ? [each] : []))
  if (isVisited(core, address)) {
    const hasRead = ofPages.length > 0 || hasSeenPages(asking)
    return !hasRead || mayChoose(address, asking) ? 'yes' : 'ask'
  }
  if (source === undefined) return undefined
  const domain = domainOf(address)
  const among = ofPages.filter((each) => domainOf(each) === domain).length
  return page ?? (mayChoose(address, asking, { among }) ? 'yes' : 'ask')
}

/**
 * A page can offer an address for each letter, or two for yes and no: a model that asks for one after the other spells
 * out what it knows of the person. So a conversation that knows more than the site has told asks it only a few times,
 * also for the same address. Answers whether this may be one of them, and counts it.
 */
function mayChoose(
  address: string,
  { core, threadNumber, shownAt: { askedRunId: runId } }: Asking,
  { among = 1, isFound = false } = {},
): boolean {
  const conversation = conversationOf(core.threadDb(threadNumber), threadNumber)
  const all = chosen.getOrInsertComputed(core, () => new Map()).getOrInsertComputed(conversation, () => [])
  const before = all.filter((each) => each.address === address)
  const count = before.filter((each) => each.runId === runId).length
  const isUsual = isFound ? count < usualVisits : before.length > 0 && count === 0
  const choice = { address, runId, bits: isUsual ? undefined : Math.log2(among) }
  const told = [...all, choice].flatMap((each) =>
    each.bits !== undefined && domainOf(each.address) === domainOf(address) ? [each.bits] : [],
  )
  const isLittle = told.length <= mostChosen && told.reduce((sum, bits) => sum + bits, 0) <= mostBits
  const knows = () => knowsMoreThan(siteOf(address) ?? address, { core, threadNumber })
  const isFree = isUsual || isLittle || !knows()
  if (isFree) all.push(choice)
  return isFree
}

const domainOf = (url: string) => getDomain(url) ?? URL.parse(url)?.hostname
