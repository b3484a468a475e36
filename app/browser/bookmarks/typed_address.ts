import { buildPageRequest, classifyAddressInput } from '../omnibox/address_input.ts'
import { isBookmarkable } from './bookmark_tree.ts'

/** What somebody typed as the address of a bookmark, completed as in the address field; none for what is no address. */
export function typedBookmarkAddress(typed: string): string | undefined {
  const text = typed.trim()
  const url = classifyAddressInput(text) ? buildPageRequest(text).url : text
  // The parser takes a host with a blank for one that is called "%20".
  const isHost = URL.parse(url)?.hostname.includes('%') === false
  return isHost && isBookmarkable(url) ? url : undefined
}
