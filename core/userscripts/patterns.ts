import { createContext, Script } from 'node:vm'
import type { ScriptHeader } from './header.ts'

type Test = (url: URL) => boolean

/** The pages that a script declares. */
export interface ScriptSites {
  readonly included: readonly Test[]
  readonly excluded: readonly Test[]
  /** Sources of regular expressions, which strangers write: `testExpressions` runs them. */
  readonly includedExpressions: readonly string[]
  readonly excludedExpressions: readonly string[]
  /** Lines that no page can meet. The others count. */
  readonly leftOut: readonly string[]
}

export class PatternError extends Error {}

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
    included: [...usable('match', header.matches, readMatchPattern), ...globs(header.includes)],
    excluded: [
      ...usable('exclude-match', header.excludeMatches, readMatchPattern),
      ...globs(header.excludes),
    ],
    includedExpressions: expressions('include', header.includes),
    excludedExpressions: expressions('exclude', header.excludes),
    leftOut,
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

const matchPattern =
  /^(\*|https?|http\*):\/\/(\*|(?:\*\.)?(?:\[[\da-f:.]+\]|[^/*:[\]@\s]+))(?::(\*|\d+))?(\/.*)$/i

/** `https://*.example.com:8080/path/*`: the site itself and everything below it, at any port unless one is named. */
export function readMatchPattern(pattern: string): Test {
  if (pattern === '<all_urls>') return () => true
  const [, scheme = '', host = '', port = '*', path = ''] = matchPattern.exec(pattern) ?? []
  const domain = host.replace(/^\*\.?/, '')
  const name = domain && URL.parse(`http://${domain}`)?.hostname
  if (!path || (host !== '*' && !name)) throw new PatternError(pattern)
  const isPath = glob(path)
  return (url) =>
    (scheme.includes('*') || url.protocol === `${scheme.toLowerCase()}:`) &&
    (host === '*' || url.hostname === name || (host.startsWith('*.') && url.hostname.endsWith(`.${name}`))) &&
    (port === '*' || port === portOf(url)) &&
    isPath(url.pathname + url.search)
}

function portOf({ port, protocol }: URL): string {
  return port || (protocol === 'https:' ? '443' : '80')
}

/**
 * An `@include` without slashes around it, over the whole address. Where it names a host, an asterisk there stands for
 * no slash: `*://*.example.com/*` must not mean `https://evil.test/?.example.com/`.
 */
export function readGlob(pattern: string): Test {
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

/** In one pass, however many asterisks there are: as a regular expression, twenty of them would take for ever. */
function glob(pattern: string): (text: string) => boolean {
  const parts = pattern.split('*')
  const first = parts[0] as string
  if (parts.length === 1) return (text) => text === pattern
  const last = parts.at(-1) as string
  const middle = parts.slice(1, -1)
  return (text) => {
    if (!text.startsWith(first)) return false
    let place = first.length
    for (const part of middle) {
      const found = text.indexOf(part, place)
      if (found < 0) return false
      place = found + part.length
    }
    return text.length - last.length >= place && text.endsWith(last)
  }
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
