import { extensionRuntime } from '../../../../protocol/extension_runtime.ts'
import type { HeaderChange } from '../../../../protocol/filter_rules.ts'
import { readMatchPattern, type TestAddress } from '../../../../protocol/match_patterns.ts'
import { callHost } from '../../../platform/host_channels.ts'
import { logError } from '../../../telemetry/app_logger.ts'
import type { ExtensionFilter, PageRequest, Verdict } from './extension_filter.ts'

interface OpenedPages {
  readonly tests: readonly TestAddress[]
  readonly isAllowedInPrivate: boolean
}

/** What extensions do to the requests of pages. */
class PageFilter {
  readonly filters: readonly ExtensionFilter[]
  readonly #openedTo: readonly OpenedPages[]
  readonly #Request: typeof import('./extension_filter.ts').FilteredRequest | undefined

  constructor(
    filters: readonly ExtensionFilter[] = [],
    openedTo: readonly OpenedPages[] = [],
    request?: typeof import('./extension_filter.ts').FilteredRequest,
  ) {
    this.filters = filters
    this.#openedTo = openedTo
    this.#Request = request
  }

  get opensFiles(): boolean {
    return this.#openedTo.length > 0
  }

  /** Whether an extension may show files of its own there. */
  opensFilesTo(page: string, isPrivate: boolean): boolean {
    const url = URL.parse(page)
    return (
      url !== null &&
      this.#openedTo.some(
        ({ isAllowedInPrivate, tests }) =>
          (isAllowedInPrivate || !isPrivate) && tests.some((test) => test(url)),
      )
    )
  }

  /** What one extension blocks stays blocked; else the one that was installed last decides. */
  decide(request: PageRequest, isPrivate: boolean): Verdict {
    if (!this.#Request) return undefined
    const filtered = new this.#Request(request)
    const verdicts = this.#for(isPrivate).map((filter) => filter.decide(filtered))
    return verdicts.includes('block') ? 'block' : verdicts.findLast((verdict) => verdict !== undefined)
  }

  changeHeaders(
    headers: Headers,
    request: PageRequest,
    kind: 'requestHeaders' | 'responseHeaders',
    isPrivate: boolean,
  ): boolean {
    if (!this.#Request) return false
    const filtered = new this.#Request(request)
    const changes = this.#for(isPrivate).flatMap((filter) => filter.headerChanges(filtered, kind))
    applyChanges(headers, changes)
    return changes.length > 0
  }

  #for(isPrivate: boolean): readonly ExtensionFilter[] {
    return isPrivate ? this.filters.filter(({ isAllowedInPrivate }) => isAllowedInPrivate) : this.filters
  }
}

/** The first change of a header holds, but for further values of one that a rule has added to. */
function applyChanges(headers: Headers, changes: readonly HeaderChange[]): void {
  const done = new Map<string, HeaderChange['operation']>()
  for (const { header, operation, value = '' } of changes) {
    const name = header.toLowerCase()
    const before = done.get(name)
    if (before === 'remove' || (before !== undefined && operation !== 'append')) continue
    done.set(name, before ?? operation)
    if (operation === 'remove') headers.delete(name)
    else if (operation === 'set') headers.set(name, value)
    // What was added to a page's request is there already when its first one is looked at again.
    else if (!`, ${headers.get(name)}, `.includes(`, ${value}, `)) headers.append(name, value)
  }
}

/** As extensions want it now. */
export let pageFilter = new PageFilter()
const listeners = new Set<() => void>()
let latest: Promise<void> | undefined
let waiting: Promise<void> | undefined
let parts: typeof import('./rule_parts.ts') | undefined

/** The first page waits for it, so that nothing slips through. */
export function loadPageRules(): Promise<void> {
  return latest ?? refreshPageRules()
}

export function onPageRules(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** After every change of what extensions want. However many come at once, they are read together. */
export function refreshPageRules(): Promise<void> {
  waiting ??= (latest ?? Promise.resolve()).then(() => {
    waiting = undefined
    return read()
  })
  latest = waiting
  return latest
}

async function read(): Promise<void> {
  try {
    const { extensions, openedTo } = await callHost(extensionRuntime.pageRules, parts?.knownKeys() ?? [])
    // Most people have none.
    if (extensions.length > 0) parts ??= await import('./rule_parts.ts')
    const filters = parts?.readFilters(extensions) ?? []
    const opened = openedTo.map(({ matches, isAllowedInPrivate }) => ({
      tests: matches.map(readMatchPattern),
      isAllowedInPrivate,
    }))
    pageFilter = new PageFilter(filters, opened, parts?.FilteredRequest)
    for (const listener of listeners) listener()
  } catch (error) {
    logError('page_rules_failed', error, 'PageProtection')
  }
}
