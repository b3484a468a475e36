import { decodedPart } from '../decoded_address.ts'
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
  return decodedPart(parameter.replaceAll('+', ' '))
}

const secretName = '(?:token|password|passwd|secret|api[_-]?key|authorization|cookie)'
const isSecretName = new RegExp(`${secretName}$`, 'i')

// Texts come from servers and pages and may be long: every repetition here is bounded or can't start twice.
const headers = /\b(authorization|cookie)\s{0,9}:\s{0,9}[^\r\n]+/gi
const bearerTokens = /\b(bearer)\s{1,9}[\w.~+/-]+=*/gi
const namedSecrets = new RegExp(
  [
    String.raw`(${secretName}\\?["']?\s{0,9}[:=]\s{0,9})`,
    String.raw`(?:(\\?["'])((?:\\[^]|[^\\])*?)\2|([^\s&;,"'})\]\\]+))`,
  ].join(''),
  'gi',
)
const knownKeys =
  /\b(?:[spr]k[-_][\w-]{16,}|gh[a-z]_\w{20,}|github_pat_\w{20,}|xox[a-z]-[\w-]{10,}|AIza[\w-]{30,}|AKIA[A-Z\d]{16}|eyJ[\w-]{10,}\.[\w-]+\.[\w-]*)/g
const logins = /:\/\/[^\s/?#"'<>]+@/g
const mailAddresses = /(?<![\w.%+-])[\w.%+-]{1,64}(?:@|%40)(?:[a-z\d-]{1,63}\.){1,8}[a-z]{2,24}\b/gi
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

const ownOrigin = /isolated-app:\/\/[a-z\d]+\//g
/** Names of files and folders, but for those of our own program. They begin at the root of a disk. */
const paths = /(?<![\w:/.~%-])(?:file:\/\/)?(?:\/|[a-z]:[\\/])[^\s"'<>()]*[^\s"'<>().,:;\d]/gi
const ownPath =
  /(?:^|[\\/])((?:app|core|engine|host|protocol|server|scripts|tests|node_modules)[\\/][\w@.\\/-]+\.\w{2,3})$/

/** What an error quotes: an answer, a page, what somebody has typed. Not the apostrophe of a word, nor a menu's entry. */
const quotations =
  /(?<!\w|VexlanGlass\w+ (?:item|footer action) )(["'`])(?!\1).{1,4000}?\1(?!\w)|[“‘「『《][^”’」』》\n]{1,4000}[”’」』》]/g

/** Sites are also named without their scheme. At the beginning and behind a sign of equality stands a word of ours. */
const siteNames = /(?<!^|[\w=@./:,-])(?:[a-z\d-]{1,63}\.){1,8}[a-z]{2,24}(?::\d{1,5})?(?![\w(=/-])(?!\.\w)/gi
const networkAddresses = /(?<![\w.=])(?:\d{1,3}\.){3}\d{1,3}(?::\d{1,5})?(?![\w.])/g

/** The places of a stack: where in our program something happened, and nothing about the folders around it. */
export function maskPlaces(stackTrace: string): string {
  return withoutAddresses(stackTrace)
    .replace(ownOrigin, '')
    .replace(paths, (path) => ownPath.exec(path)?.[1] ?? '<path>')
}

/** Of an error within a line only its kind stays, which comes first. */
const errorsWithin = /(\berror=\w*).*/s

/** Our own lines are far shorter. */
const longestText = 1000

/** Whatever may have been put into a text of ours, such as the words of an error. */
export function maskLogText(text: string): string {
  // Half a key at the cut would not be known as one.
  if (text.length > longestText) return maskLogText(text.slice(0, longestText - 1).replace(/\S*$/, '…'))
  // Most lines are an event word with numbers.
  if (/^[\w ]*$/.test(text)) return text
  return maskPlaces(redactSecrets(text.replace(errorsWithin, '$1')))
    .replace(quotations, '"…"')
    .replace(siteNames, '<site>')
    .replace(networkAddresses, '<site>')
}

/** What stands in a context under one of these names is somebody's own words. */
const isPersonalName =
  /(?:title|host|hostname|domain|query|text|body|prompt|reason|description|fileName|path)$/i

export function maskLogValue(key: string, value: unknown): unknown {
  if (typeof value === 'bigint') return String(value)
  if (typeof value !== 'string') return value
  // The core's reasons are texts of errors.
  if (isPersonalName.test(key)) return undefined
  if (isSecretName.test(key)) return '***'
  // A name of ours, such as that of an operation.
  return /^[\w.]+$/.test(value) ? value : maskLogText(value)
}
