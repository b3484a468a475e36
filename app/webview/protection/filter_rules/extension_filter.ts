import {
  domainKey,
  type ExtensionRules,
  filterActions,
  type HeaderChange,
  initiatorKey,
  wordKey,
  wordPattern,
} from '../../../../protocol/filter_rules.ts'
import { readMatchPattern, type TestAddress } from '../../../../protocol/match_patterns.ts'
import { redirectOf } from './redirect.ts'
import { type FilteredRequestDetails, RequestFacts } from './rule_condition.ts'
import type { ReadRule, RuleList } from './rule_list.ts'

/** A request, and the documents that it comes from: the innermost one first. */
export interface PageRequest extends FilteredRequestDetails {
  readonly documents: readonly FilteredRequestDetails[]
}

export type Verdict = 'block' | { readonly redirect: string } | undefined

/** Words behind that are rare in addresses, and long ones would hold up the window. */
const longestForWords = 4000

/** What one request has to do with the rules of every extension. */
export class FilteredRequest {
  readonly facts: RequestFacts
  readonly keys: readonly number[]
  readonly documents: readonly FilteredRequestDetails[]

  constructor({ documents, ...details }: PageRequest) {
    this.facts = new RequestFacts(details)
    this.documents = documents
    const words = this.facts.lowerUrl.slice(0, longestForWords).match(wordPattern) ?? []
    this.keys = [
      ...new Set([
        ...this.facts.domains.map(domainKey),
        ...this.facts.initiatorDomains.map(initiatorKey),
        ...words.map(wordKey),
      ]),
    ]
  }
}

const rankOf = ({ priority, action }: ReadRule) => priority * 8 - filterActions.indexOf(action.type)
const isAllowance = ({ action }: ReadRule) => action.type.startsWith('allow')

/** The rules of one extension. */
export class ExtensionFilter {
  readonly isAllowedInPrivate: boolean
  readonly changesHeaders: boolean
  readonly #extension: ExtensionRules
  readonly #lists: readonly RuleList[]
  readonly #sites: readonly TestAddress[]
  readonly #hasAllowances: boolean
  readonly #allowances = new Map<string, ReadRule | undefined>()

  constructor(extension: ExtensionRules, lists: readonly RuleList[]) {
    this.isAllowedInPrivate = extension.isAllowedInPrivate
    this.#extension = extension
    this.#lists = lists
    this.#sites = extension.sites.map(readMatchPattern)
    this.changesHeaders = lists.some(({ head }) => head.headers > 0)
    this.#hasAllowances = lists.some(({ head }) => head.allowances > 0)
  }

  decide(request: FilteredRequest): Verdict {
    const rule = this.#strongest(request)
    if (!rule || isAllowance(rule)) return undefined
    const { action, condition } = rule
    if (action.type === 'block')
      return this.#extension.needsSites && !this.#mayChange(request) ? undefined : 'block'
    if (action.type === 'upgradeScheme') return { redirect: request.facts.url.replace(/^http:/i, 'https:') }
    if (!this.#mayChange(request)) return undefined
    const redirect = redirectOf(action.redirect, request.facts.url, condition.expression, this.#extension)
    return redirect === undefined ? undefined : { redirect }
  }

  /** The first one decides about a header. */
  headerChanges(
    request: FilteredRequest,
    kind: 'requestHeaders' | 'responseHeaders',
  ): readonly HeaderChange[] {
    if (!this.changesHeaders || !this.#mayChange(request)) return []
    const found = new Set<ReadRule>()
    this.#find(request, (rule) => rule.action.type === 'modifyHeaders' && found.add(rule))
    if (found.size === 0) return []
    const strongest = this.#strongest(request)
    const floor = strongest && isAllowance(strongest) ? strongest.priority : Number.NEGATIVE_INFINITY
    return [...found]
      .filter(({ priority }) => priority > floor)
      .sort((one, other) => other.priority - one.priority)
      .flatMap(({ action }) => action[kind] ?? [])
  }

  #strongest(request: FilteredRequest): ReadRule | undefined {
    let strongest = this.#hasAllowances ? this.#allowanceOf(request) : undefined
    this.#find(request, (rule) => {
      if (rule.action.type !== 'modifyHeaders' && (!strongest || rankOf(rule) > rankOf(strongest)))
        strongest = rule
    })
    return strongest
  }

  #find({ facts, keys }: FilteredRequest, meet: (rule: ReadRule) => void): void {
    for (const list of this.#lists)
      list.find(keys, (rule) => {
        if (rule.condition.holds(facts)) meet(rule)
      })
  }

  /** A rule may let through all that a page or a frame loads. */
  #allowanceOf({ documents }: FilteredRequest): ReadRule | undefined {
    const rules = documents.flatMap((document) => this.#allowanceFor(document) ?? [])
    return rules.sort((one, other) => rankOf(other) - rankOf(one))[0]
  }

  #allowanceFor(document: FilteredRequestDetails): ReadRule | undefined {
    const key = `${document.type} ${document.initiator} ${document.url}`
    if (this.#allowances.has(key)) return this.#allowances.get(key)
    let found: ReadRule | undefined
    this.#find(new FilteredRequest({ ...document, documents: [] }), (rule) => {
      if (rule.action.type === 'allowAllRequests' && (!found || rule.priority > found.priority)) found = rule
    })
    if (this.#allowances.size > 500) this.#allowances.clear()
    this.#allowances.set(key, found)
    return found
  }

  #mayChange({ facts }: FilteredRequest): boolean {
    const url = URL.parse(facts.url)
    return url !== null && this.#sites.some((test) => test(url))
  }
}
