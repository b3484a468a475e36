import { parse } from 'tldts'
import { domainsAround, type FilterCondition } from '../../../../protocol/filter_rules.ts'
import { readUrlFilter } from './url_filter.ts'

export interface FilteredRequestDetails {
  readonly url: string
  /** By the names that rules use, such as `main_frame`. */
  readonly type: string
  readonly method: string
  /** The site that wants it; none for what the person opens. */
  readonly initiator: string | undefined
}

/** What all rules ask of a request, found out once. */
export class RequestFacts {
  readonly url: string
  readonly lowerUrl: string
  readonly type: string
  readonly method: string
  readonly domains: readonly string[]
  readonly initiatorDomains: readonly string[]
  #isThirdParty: boolean | undefined

  constructor({ url, type, method, initiator }: FilteredRequestDetails) {
    this.url = url
    this.lowerUrl = url.toLowerCase()
    this.type = type
    this.method = method.toLowerCase()
    this.domains = domainsAround(URL.parse(url)?.hostname ?? '')
    const from = initiator === undefined ? undefined : URL.parse(initiator)?.hostname
    this.initiatorDomains = from === undefined ? [] : domainsAround(from)
  }

  get isThirdParty(): boolean {
    this.#isThirdParty ??= siteOf(this.domains[0]) !== siteOf(this.initiatorDomains[0] ?? this.domains[0])
    return this.#isThirdParty
  }
}

/** Addresses without a domain, such as those on this machine, stand for themselves. */
function siteOf(host = ''): string {
  return parse(host, { allowPrivateDomains: true }).domain ?? host
}

/** Longer ones could hold up the window, whatever the expression. */
const longestForExpression = 1000
/** An expression that has taken so long once never runs again. */
const patienceMs = 20

/** When a rule holds. */
export class RuleCondition {
  readonly #tests: readonly ((facts: RequestFacts) => boolean)[]
  /** For addresses that a rule makes out of the old one. */
  readonly expression: RegExp | undefined

  constructor(condition: FilterCondition) {
    const { urlFilter, regexFilter, isUrlFilterCaseSensitive: isExact = false, domainType } = condition
    const tests: ((facts: RequestFacts) => boolean)[] = []
    const isOneOf = (
      names: readonly (string | number)[] | undefined,
      valuesOf: (facts: RequestFacts) => readonly string[],
      isWanted: boolean,
    ) => {
      if (!names?.length) return
      const known = new Set<string | number>(names)
      tests.push((facts) => valuesOf(facts).some((value) => known.has(value)) === isWanted)
    }
    const typeOf = ({ type }: RequestFacts) => [type]
    const methodOf = ({ method }: RequestFacts) => [method]
    isOneOf(condition.resourceTypes, typeOf, true)
    isOneOf(condition.excludedResourceTypes, typeOf, false)
    // Pages themselves are filtered only by rules that say so.
    if (!condition.resourceTypes?.length && !condition.excludedResourceTypes?.length)
      tests.push(({ type }) => type !== 'main_frame')
    isOneOf(condition.requestMethods, methodOf, true)
    isOneOf(condition.excludedRequestMethods, methodOf, false)
    isOneOf(condition.requestDomains, ({ domains }) => domains, true)
    isOneOf(condition.excludedRequestDomains, ({ domains }) => domains, false)
    const initiators = ({ initiatorDomains }: RequestFacts) => initiatorDomains
    isOneOf(condition.initiatorDomains ?? condition.domains, initiators, true)
    isOneOf(condition.excludedInitiatorDomains ?? condition.excludedDomains, initiators, false)
    if (domainType) tests.push((facts) => facts.isThirdParty === (domainType === 'thirdParty'))
    if (urlFilter !== undefined) {
      const isMet = readUrlFilter(isExact ? urlFilter : urlFilter.toLowerCase())
      tests.push(({ url, lowerUrl }) => isMet(isExact ? url : lowerUrl))
    }
    if (regexFilter !== undefined) {
      this.expression = new RegExp(regexFilter, isExact ? '' : 'i')
      const literal = literalIn(regexFilter).toLowerCase()
      if (literal !== '') tests.push(({ lowerUrl }) => lowerUrl.includes(literal))
      tests.push(testExpression(this.expression))
    }
    this.#tests = tests
  }

  holds(facts: RequestFacts): boolean {
    return this.#tests.every((test) => test(facts))
  }
}

/** The longest text that is in whatever the expression meets: looking for it first saves most of the work. */
function literalIn(expression: string): string {
  let longest = ''
  let run = ''
  let depth = 0
  const end = () => {
    if (run.length > longest.length) longest = run
    run = ''
  }
  for (const [part] of expression.matchAll(/\\.|\[(?:\\.|[^\]\\])*\]|\{[^}]*\}|./gs)) {
    if (part === '|') return ''
    if (part === '(') depth++
    if (part === ')') depth--
    if (/^[?*{]/.test(part)) run = run.slice(0, -1)
    if (depth === 0 && /^(?:\\[^\w]|[^\\.[\](){}^$?*+])$/.test(part)) run += part.at(-1)
    else end()
  }
  end()
  return longest
}

function testExpression(expression: RegExp): (facts: RequestFacts) => boolean {
  let isSlow = false
  return ({ url }) => {
    if (isSlow) return false
    const began = performance.now()
    const isMet = expression.test(url.slice(0, longestForExpression))
    isSlow = performance.now() - began > patienceMs
    return isMet
  }
}
