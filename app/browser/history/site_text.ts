import { decodedAddress } from '../../../protocol/decoded_address.ts'
import { readableTitle } from '../../l10n/writing_direction.ts'
import { fileName } from '../omnibox/readable_address.ts'

/** What a saved or visited page is called: its title, or else its file or its site. */
export function siteTitle(title: string, url: string): string {
  return readableTitle(title) || fileName(url) || hostOf(url) || url
}

/** Where a page lies, as short as it can be read: its site, or the path of a file. */
export function siteLocation(url: string): string {
  return hostOf(url) || filePath(url) || url
}

function hostOf(url: string): string {
  return (URL.parse(url)?.hostname ?? '').replace(/^www\./, '')
}

function filePath(url: string): string {
  const parsed = URL.parse(url)
  return parsed?.protocol === 'file:' ? decodedAddress(parsed.pathname) : ''
}
