import { store } from '../../platform/store.ts'
import { isLocalNetworkHost } from './local_network.ts'
import { siteNamesProvider } from './site_names.ts'

interface TypedHost {
  /** In small letters. */
  readonly host: string
  /** With port and path as they were typed: `URL` would drop a port that is usual for its scheme. */
  readonly text: string
}

/** What was typed without a scheme, if it begins with a host. */
export function parseHostLikeInput(text: string): TypedHost | undefined {
  const typed = hostIn(text)
  const isHost = typed?.user === '' && URL.canParse(`http://${text}`)
  return isHost ? { host: typed.host.toLowerCase(), text } : undefined
}

/** Whether a text without a scheme begins with a site, with what may be one, or with words. */
export function judgeHost(text: string): 'site' | 'maybe' | 'none' {
  const typed = hostIn(text)
  if (!typed) return 'none'
  const { user, host, port, rest } = typed
  if (/^[\d.]+$/.test(host)) return isNumericHost(host, port, rest) ? 'site' : 'none'
  // Not by the whole text: a host with an impossible port is a wrong address, and no search.
  if (!/^[\w.-]+$|^\[/.test(URL.parse(`http://${host}`)?.hostname ?? '')) return 'none'
  if (host.startsWith('[') || isLocalNetworkHost(host)) return 'site'
  const labels = host.replace(/\.$/, '').split('.')
  if (labels.length < 2 || !labels.every((label) => isLabel.test(label))) return 'none'
  const [name = '', ending = ''] = labels.slice(-2)
  const isKnown = endingsOfNetworks.test(ending) || store.get(siteNamesProvider).hasKnownEnding(host)
  if (isKnown && isSentence.test(name) && !/^www\./i.test(host)) return 'none'
  // Nobody signs in to a site this way; an e-mail address looks the same.
  if (isKnown && user !== '' && !user.includes(':') && port === '' && rest === '') return 'none'
  if (!isKnown && (withoutBlanks.test(host) || !canBeEnding.test(ending))) return 'none'
  return isKnown && user === '' ? 'site' : 'maybe'
}

function hostIn(text: string) {
  const found = /^([^@/?#\\\s]+@)?(\[[^\]\s]+\]|[^:@/?#\\[\]\s]+)(?::(\d*))?(?=$|[/?#\\])/.exec(text)
  if (!found || /\s/.test(text)) return undefined
  const [beginning, user = '', host = '', port = ''] = found
  // An input method for Chinese writes its own full stop.
  return { user, host: host.replace(/[。．｡]/g, '.'), port, rest: text.slice(beginning.length) }
}

const isLabel = /^(?!-)[\p{L}\p{M}\p{N}\p{Extended_Pictographic}_-]+(?<!-)$/u
/** What may be the ending of a host though no list knows it. */
const canBeEnding = /^([a-z]{2,}|xn--[a-z\d-]+)$/i
/** Kept for networks of one's own, and for trials. */
const endingsOfNetworks = /^(local|lan|home|internal|intranet|corp|private|test|example|invalid|onion|测试)$/i
/** Their words follow each other without blanks, so that a sentence looks like a name. */
const writtenWithoutBlanks = String.raw`[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]`
const withoutBlanks = new RegExp(writtenWithoutBlanks, 'u')
/** 什么是asp.net */
const isSentence = new RegExp(String.raw`${writtenWithoutBlanks}[a-z\d-]*[a-z][a-z\d-]*$`, 'iu')

/** 3.14, 2.39:1 and 10.0.0.0/8 are none, though the engine would take them for the names of hosts. */
function isNumericHost(host: string, port: string, rest: string): boolean {
  const isWhole = /^\d/.test(host) && URL.parse(`http://${host}`)?.hostname === host
  if (isWhole) return !/^\/([12]?\d|3[0-2])$/.test(rest)
  // The short form of this machine.
  return /^127\.[\d.]*\d$/.test(host) && URL.canParse(`http://${host}`) && port + rest !== ''
}
