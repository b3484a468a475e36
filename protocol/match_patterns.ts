export type TestAddress = (url: URL) => boolean

export class PatternError extends Error {}

const matchPattern =
  /^(\*|https?|http\*):\/\/(\*|(?:\*\.)?(?:\[[\da-f:.]+\]|[^/*:[\]@\s]+))(?::(\*|\d+))?(\/.*)$/i

/** `https://*.example.com:8080/path/*`: the site itself and everything below it, at any port unless one is named. */
export function readMatchPattern(pattern: string): TestAddress {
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

/** A right to a site is one to all of it, whatever path its pattern has. */
export const wholeSite = (pattern: string): string => pattern.replace(/^([^/]*:\/\/[^/]+)\/.*/, '$1/*')

/** Whether one pattern meets all that the other one meets, as far as whole sites go. */
export function coversPattern(wide: string, narrow: string): boolean {
  if (wide === narrow || wide === '<all_urls>') return true
  const [, wideScheme = '', wideHost = '', widePort = '*', widePath = ''] = matchPattern.exec(wide) ?? []
  const [, scheme = '', host = '', port = '*'] =
    matchPattern.exec(narrow === '<all_urls>' ? '*://*/*' : narrow) ?? []
  if (!wideHost || !host) return false
  const domain = wideHost.slice(2).toLowerCase()
  const isHost =
    wideHost === '*' ||
    wideHost.toLowerCase() === host.toLowerCase() ||
    (wideHost.startsWith('*.') &&
      host !== '*' &&
      `.${host.replace(/^\*\./, '').toLowerCase()}`.endsWith(`.${domain}`))
  return (
    (wideScheme.includes('*') || wideScheme === scheme) &&
    isHost &&
    (widePort === '*' || widePort === port) &&
    widePath === '/*'
  )
}

function portOf({ port, protocol }: URL): string {
  return port || (protocol === 'https:' ? '443' : '80')
}

/** In one pass, however many asterisks there are: as a regular expression, twenty of them would take for ever. */
export function glob(pattern: string): (text: string) => boolean {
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
