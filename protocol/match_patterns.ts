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
