import { withoutAddresses } from './log_sites.ts'

const secretParameters = new Set([
  'key',
  'token',
  'access_token',
  'api_key',
  'apikey',
  'authorization',
  'signature',
  'sig',
])

/**
 * Masks the secret parameters of a web address and leaves every other character as it was. It needs no address that
 * parses, so it also masks the parameters of addresses inside longer texts.
 */
export function redactUrlForLog(url: string): string {
  return url.replace(/([?&#;])([^=&#;?\s]+)=([^&#\s"'<>]*)/g, (whole, before, name, value) => {
    const plain = decoded(value)
    if (secretParameters.has(decoded(name).toLowerCase())) {
      return `${before}${name}=${encodeURIComponent(masked(plain))}`
    }
    // An address can carry another one.
    const redacted = redactUrlForLog(plain)
    return redacted === plain ? whole : `${before}${name}=${encodeURIComponent(redacted)}`
  })
}

/** What is masked already stays as it is. */
function masked(value: string): string {
  if (value === '' || value === '<empty>') return '<empty>'
  const characters = [...value]
  if (characters.length <= 8) return '***'
  return `${characters.slice(0, 4).join('')}***${characters.slice(-4).join('')}`
}

function decoded(parameter: string): string {
  try {
    return decodeURIComponent(parameter.replaceAll('+', ' '))
  } catch {
    return parameter
  }
}

const secretName = '(?:token|password|passwd|secret|api[_-]?key|authorization|cookie)'
const isSecretName = new RegExp(`${secretName}$`, 'i')

// Texts come from servers and pages and may be long: every repetition here is bounded or can't start twice.
const headers = /\b(authorization|cookie)\s{0,9}:\s{0,9}[^\r\n]+/gi
const bearerTokens = /\b(bearer)\s{1,9}[\w.~+/-]+=*/gi
const namedSecrets = new RegExp(
  [
    String.raw`([\w-]{0,32}${secretName}\\?["']?\s{0,9}[:=]\s{0,9})`,
    String.raw`(?:(\\?["'])((?:\\[^]|[^\\])*?)\2|([^\s&;,"'})\]\\]+))`,
  ].join(''),
  'gi',
)
const knownKeys =
  /\b(?:[spr]k[-_][\w-]{16,}|gh[a-z]_\w{20,}|github_pat_\w{20,}|xox[a-z]-[\w-]{10,}|AIza[\w-]{30,}|AKIA[A-Z\d]{16}|eyJ[\w-]{10,}\.[\w-]+\.[\w-]*)/g
const logins = /:\/\/[^\s/?#"'<>]+@/g
const mailAddresses = /[\w.%+-]{1,64}(?:@|%40)(?:[a-z\d-]{1,63}\.){1,8}[a-z]{2,24}\b/gi
const webAddresses = /\b((?:https?|wss?):\/\/[^\s/?#"'<>]+)([/?#][^\s"'<>]+)/gi

/** Masks what opens an account or names a person, wherever in a text it stands. */
export function redactSecrets(text: string): string {
  return redactUrlForLog(text)
    .replace(headers, '$1: ***')
    .replace(bearerTokens, '$1 ***')
    .replace(namedSecrets, (whole, name, quote = '', quoted, bare) =>
      isMasked(quoted ?? bare) ? whole : `${name}${quote}***${quote}`,
    )
    .replace(knownKeys, '***')
    .replace(logins, '://***@')
    .replace(mailAddresses, '***')
}

function isMasked(value: string): boolean {
  return value.includes('***') || value === encodeURIComponent('<empty>')
}

/** The text of an error for those who see it now. It often quotes the address that was being loaded. */
export function redactErrorText(text: string): string {
  return redactSecrets(text).replace(webAddresses, (_, site, rest) => {
    const end = /(?::\d+){0,2}[).,:;\]}]{0,9}$/.exec(rest)?.[0] ?? ''
    return `${site}/***${end}`
  })
}

/** What stands in the log under a name of its own. */
export function redactLogValue(key: string, value: unknown): unknown {
  if (typeof value !== 'string') return value
  // The core's reasons are texts of errors.
  if (key === 'reason') return undefined
  return isSecretName.test(key) ? '***' : redactLogText(value)
}

/** Our own words need this only where somebody forgot that the log names no page. */
export function redactLogText(text: string): string {
  return redactSecrets(withoutAddresses(text))
}
