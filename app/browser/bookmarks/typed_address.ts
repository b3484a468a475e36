import { buildPageRequest, classifyAddressInput, parseHostLikeInput } from '../omnibox/address_input.ts'
import { isBookmarkable } from './bookmark_tree.ts'

/** What somebody typed as the address of a bookmark, completed as in the address field; none for what is no address. */
export function typedBookmarkAddress(typed: string): string | undefined {
  const text = typed.trim()
  // Nobody means words here: any name with a dot may be a site of their own network.
  const isAddress = classifyAddressInput(text) || parseHostLikeInput(text)?.host.includes('.')
  const url = isAddress ? buildPageRequest(text).url : text
  // The parser takes a host with a blank for one that is called "%20".
  const isHost = URL.parse(url)?.hostname.includes('%') === false
  return isHost && isBookmarkable(url) ? url : undefined
}
