import { atom } from 'jotai'
import { cutText, longest } from '../../../protocol/page_lengths.ts'
import { parsePdfViewerUrl, pdfViewerUrlOf } from '../../../protocol/pdf_address.ts'
import { currentTranslations } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { resolveInternalPage } from '../tabs/internal_pages.ts'
import { browserTabProvider } from '../tabs/open_tabs.ts'
import { ownPageName } from '../tabs/own_page_names.ts'
import { addressText } from '../tabs/tab_state.ts'
import { fileName } from './readable_address.ts'
import { readableHost } from './readable_host.ts'
import { siteNamesProvider } from './site_names.ts'

const longestText = 25
const longestFileName = 60

/** By the host of their pages, which says nothing to a person. */
export const extensionNamesProvider = atom<ReadonlyMap<string, string>>(new Map())

function extensionNameOf(address: string, host: string): string | undefined {
  const name = /^chrome-extension:/i.test(address) ? store.get(extensionNamesProvider).get(host) : undefined
  // An extension must not look like a site.
  return name === undefined || /\S\.\S/.test(name) ? undefined : name
}

/** For a field that nobody types in: the site's name, or what to do where there is none. */
export function addressBarDisplayText(text: string): string {
  const address = cutText(text.trim(), longest.text)
  if (address === '') return currentTranslations().browser.addressBar.emptyLabel
  const ownName = ownPageName(resolveInternalPage(address))
  if (ownName !== undefined) return ownName
  const document = parsePdfViewerUrl(pdfViewerUrlOf(address) ?? address)
  if (document?.kind === 'local') return document.title
  const uri = parseDisplayUri(address)
  if (!uri?.host) return address
  const extensionName = extensionNameOf(address, uri.host)
  if (extensionName !== undefined) return extensionName
  const name = uri.host.includes(':')
    ? uri.host
    : (store.get(siteNamesProvider).siteOf(uri.host) ?? hostDisplayWithoutWww(uri.host))
  return lastLetters(readableHost(name) + uri.port, longestText)
}

/** What to call a page without a title: by its file, or by its site. */
export function addressName(address: string): string {
  const file = fileName(address)
  if (file !== undefined) return lastLetters(file, longestFileName)
  return addressBarDisplayText(URL.parse(address.replace(/^blob:/, ''))?.href ?? address)
}

/** For tabs whose page has no title; empty where there is no web page. */
export function tabAddressBarText(tabId: string): string {
  const text = addressText(store.get(browserTabProvider(tabId)))
  return text === '' ? '' : addressName(text)
}

export function hostDisplayWithoutWww(host: string): string {
  return host.trim().replace(/^www\.(?=.)/i, '')
}

/** The port as it was given: `URL` would drop one that is usual for its scheme. */
function parseDisplayUri(text: string): { readonly host: string; readonly port: string } | undefined {
  const address = text.includes('://') ? text : `https://${text}`
  const host = /\s/.test(text) ? undefined : URL.parse(address)?.hostname
  const port = /^[^/]*:\/\/[^/?#]*?(:\d+)(?=$|[/?#])/.exec(address)?.[1] ?? ''
  return host === undefined ? undefined : { host, port }
}

/** The end of a host says whose it is. */
export function lastLetters(text: string, most: number): string {
  const letters = Array.from(new Intl.Segmenter().segment(text), ({ segment }) => segment)
  return letters.length > most ? `…${letters.slice(1 - most).join('')}` : text
}
