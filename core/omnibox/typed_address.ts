import { strengthOf } from './match_strength.ts'
import type { SuggestionSource } from './suggestion_source.ts'

/** A whole address that nobody has visited yet. What ends like no site there is may still be half an address. */
export const typedAddress: SuggestionSource = async ({ text }) => {
  const target = text.includes('://') ? text : `https://${text}`
  const url = /\s/.test(text) || !text.includes('.') ? undefined : URL.parse(target)
  if (!url?.protocol.startsWith('http') || url.username !== '') return []
  // Loaded when somebody types: the list of all endings is large.
  const { parse } = await import('tldts')
  const { domain, isIcann, isPrivate } = parse(target, { allowPrivateDomains: true })
  const isSite = domain !== null && (isIcann || isPrivate)
  return isSite
    ? [{ kind: 'urlCompletion', target, title: '', strength: strengthOf('beginsAddress', 0) }]
    : []
}
