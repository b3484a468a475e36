import { parse } from 'tldts'
import { isOnSites } from '../../../protocol/agent_sites.ts'
import { isLocalHost } from '../../../protocol/local_addresses.ts'
import { questionsOf, wholeAddress } from '../web/known_addresses.ts'
import { type Asking, ruleOf } from '../web/told_sites.ts'

/** `ask`: the person decides. */
export type OpeningRule = 'yes' | 'ask' | 'no'

/**
 * Whether a run may lead a tab to an address. One that a model has put together could carry away what it has read, so
 * it has to be known letter by letter, or to be no more than a site.
 */
export function mayOpen(address: string, asking: Asking, sites: readonly string[]): OpeningRule {
  const whole = wholeAddress(address)
  if (whole === undefined) return 'no'
  if (isOnSites(whole, sites)) return 'yes'
  const { core, threadNumber } = asking
  const rule = ruleOf(whole, asking, 'ask')
  if (rule === 'yes') return 'yes'
  const { hostname, pathname, search, hash } = new URL(whole)
  const isWholeSite = pathname === '/' && search === '' && hash === ''
  if (isWholeSite && isNamed(hostname, questionsOf(core.threadDb(threadNumber), threadNumber))) return 'yes'
  // Only the person opens what lies on their machine and its network.
  if (isLocalHost(hostname)) return 'no'
  return rule ?? (isWholeSite ? 'ask' : 'no')
}

/** People say "Wikipedia" and mean `en.wikipedia.org`. Anything else before the name could carry words away. */
function isNamed(host: string, questions: readonly string[]): boolean {
  const { domainWithoutSuffix, subdomain } = parse(host, { allowPrivateDomains: true })
  const name = domainWithoutSuffix ?? ''
  if (!/^(www|[a-z]{2})?$/.test(subdomain ?? '')) return false
  const words = questions.flatMap((question) => question.toLowerCase().split(/[^\p{L}\p{N}-]+/u))
  return name.length > 2 && words.includes(name)
}
