import { createContext, Script } from 'node:vm'
import { glob, PatternError, readMatchPattern, type TestAddress } from '../../protocol/match_patterns.ts'
import type { ScriptHeader } from './header.ts'

/** The pages that a script declares. */
export interface ScriptSites {
  readonly included: readonly TestAddress[]
  readonly excluded: readonly TestAddress[]
  /** Sources of regular expressions, which strangers write: `testExpressions` runs them. */
  readonly includedExpressions: readonly string[]
  readonly excludedExpressions: readonly string[]
  /** Lines that no page can meet. The others count. */
  readonly leftOut: readonly string[]
}

export function readSites(header: ScriptHeader): ScriptSites {
  const leftOut: string[] = []
  const usable = <T>(key: string, patterns: readonly string[], read: (pattern: string) => T) =>
    patterns.flatMap((pattern) => {
      try {
        return [read(pattern)]
      } catch (error) {
        if (!(error instanceof PatternError)) throw error
        leftOut.push(`@${key} ${pattern}`)
        return []
      }
    })
  const expressionOf = (pattern: string) => /^\/(.+)\/$/.exec(pattern)?.[1]
  const globs = (patterns: readonly string[]) =>
    patterns.filter((each) => expressionOf(each) === undefined).map(readGlob)
  const expressions = (key: string, patterns: readonly string[]) =>
    usable(
      key,
      patterns.filter((each) => expressionOf(each) !== undefined),
      (pattern) => checkExpression(expressionOf(pattern) as string),
    )
  return {
    included: [...usable('match', header.matches, readMatch), ...globs(header.includes)],
    excluded: [...usable('exclude-match', header.excludeMatches, readMatch), ...globs(header.excludes)],
    includedExpressions: expressions('include', header.includes),
    excludedExpressions: expressions('exclude', header.excludes),
    leftOut,
  }
}

const asterisksInHost = /^(?:\*|https?|http\*):\/\/[^/@\s]*\*[^/@\s]*\//i

/** Many authors write hosts like `www.google.*`, which is no match pattern: everybody takes it as meant. */
function readMatch(pattern: string): TestAddress {
  try {
    return readMatchPattern(pattern)
  } catch (error) {
    if (asterisksInHost.test(pattern)) return readGlob(pattern)
    throw error
  }
}

export function covers(
  { included, excluded, includedExpressions, excludedExpressions }: ScriptSites,
  url: URL,
  isMet: (expression: string) => boolean,
): boolean {
  if (url.protocol !== 'http:' && url.protocol !== 'https:') return false
  const isIncluded = included.some((test) => test(url)) || includedExpressions.some(isMet)
  return isIncluded && !excluded.some((test) => test(url)) && !excludedExpressions.some(isMet)
}

/**
 * An `@include` without slashes around it, over the whole address. Where it names a host, an asterisk there stands for
 * no slash: `*://*.example.com/*` must not mean `https://evil.test/?.example.com/`.
 */
export function readGlob(pattern: string): TestAddress {
  const [, scheme, host, path = ''] = /^([^/]*:\/\/)([^/]+)(\/.*)?$/.exec(pattern) ?? []
  if (!scheme || !host || host === '*') {
    const isAddress = glob(pattern)
    return (url) => isAddress(addressOf(url))
  }
  const isScheme = glob(scheme)
  const isHost = glob(host.toLowerCase())
  const isPath = glob(path || (host.endsWith('*') ? '*' : '/'))
  return (url) => isScheme(`${url.protocol}//`) && isHost(url.host) && isPath(url.pathname + url.search)
}

function addressOf({ href, hash }: URL): string {
  return hash ? href.slice(0, -hash.length) : href
}

function checkExpression(source: string): string {
  try {
    new RegExp(source, 'i')
    return source
  } catch {
    throw new PatternError(source)
  }
}

/** Far more than a sound one takes, also on a busy machine. */
const expressionLimitMs = 200

const world = createContext({ __proto__: null })
const testAll = new Script('sources.map((source) => new RegExp(source, "i").test(address))')

/**
 * Which of the expressions the address meets, and which never come to an end. All run together: only when that takes
 * too long, each runs by itself.
 */
export function testExpressions(
  sources: readonly string[],
  url: URL,
): { readonly met: ReadonlySet<string>; readonly endless: ReadonlySet<string> } {
  const met = new Set<string>()
  const endless = new Set<string>()
  const test = (some: readonly string[]) => {
    Object.assign(world, { sources: some, address: addressOf(url) })
    const results = testAll.runInContext(world, { timeout: expressionLimitMs }) as boolean[]
    some.forEach((source, index) => void (results[index] && met.add(source)))
  }
  if (sources.length === 0) return { met, endless }
  try {
    test(sources)
  } catch {
    for (const source of sources) {
      try {
        test([source])
      } catch {
        endless.add(source)
      }
    }
  }
  return { met, endless }
}
