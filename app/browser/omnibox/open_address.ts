import { resolveAddress } from '../../../protocol/external_programs.ts'
import { pdfViewerUrlOf } from '../../../protocol/pdf_address.ts'
import { fillSearchTemplate } from '../../../protocol/search_template.ts'
import type { OperationResult } from '../../core_bridge/runtime/repository_support.ts'
import { currentTranslations } from '../../l10n/l10n.ts'
import { StateError } from '../../platform/state_error.ts'
import { askForProgram } from '../pages/external_programs/external_programs.ts'
import type { BrowserTabRuntime } from '../tabs/browser_tab.ts'
import { resolveInternalPage } from '../tabs/internal_pages.ts'
import { ownPages } from '../tabs/OwnPage.tsx'
import type { PageRequest } from '../tabs/page_errand.ts'
import {
  buildPageRequest,
  classifyAddressInput,
  joinBrokenLink,
  mayBeSearch,
  type TextMeaning,
} from './address_input.ts'
import { omniboxServiceClient } from './omnibox_service_client.ts'
import { loadSiteNames } from './site_names.ts'
import { findVisitedAddress } from './visited_address.ts'

/** Takes a tab to what was typed: an address, or a search. Only a newer wish of the person comes between. */
export async function submitAddress(
  tab: BrowserTabRuntime,
  text: string,
  meaning?: TextMeaning,
): Promise<void> {
  const typed = joinBrokenLink(text).trim()
  if (typed === '') return
  const isWanted = tab.navigation.newWish()
  // Whether 例子.中国 is a site, only the list of endings knows.
  if (meaning === undefined && /[^ -~]/.test(typed)) await loadSiteNames()
  const isAddress = meaning === undefined ? classifyAddressInput(typed) : meaning === 'address'
  if (!isWanted()) return
  if (isAddress && !mayBeSearch(typed)) return openAddress(tab, buildPageRequest(typed))
  const visited = meaning === undefined && !isAddress ? await findVisitedAddress(typed) : undefined
  if (!isWanted()) return
  if (visited !== undefined) return openAddress(tab, { url: visited })
  const search = await findSearchAddress(typed)
  if (!isWanted() || search.outcome === 'authHandled') return
  const searchUrl = search.outcome === 'success' ? search.value : undefined
  if (isAddress) return openAddress(tab, { ...buildPageRequest(typed), searchUrl })
  if (search.outcome === 'failure') return tab.update({ error: search.error })
  openAddress(tab, { url: searchUrl ?? refuseSearch() })
}

/** None if the person has no search engine. */
export async function findSearchAddress(text: string): Promise<OperationResult<string | undefined>> {
  const engine = await omniboxServiceClient.getDefaultSearchEngine()
  if (engine.outcome !== 'success') return engine
  const template = engine.value?.searchUrlTemplate
  return { outcome: 'success', value: template && fillSearchTemplate(template, text) }
}

export function refuseSearch(): never {
  throw new StateError(currentTranslations().browser.omnibox.defaultSearchEngineMissing)
}

/** Every address gets an answer: its page, a question, or why there is none. */
export function openAddress(tab: BrowserTabRuntime, request: PageRequest): void {
  const url = pdfViewerUrlOf(request.url) ?? request.url
  if (isOwnPage(url)) {
    tab.navigation.showOwnPage(url)
  } else if (isForProgram(url)) {
    void askForProgram(tab, url)
  } else if (!tab.navigation.load(request)) {
    const type = URL.canParse(url) ? 'UNSUPPORTED_SCHEME' : 'BAD_URL'
    tab.navigation.refuse(request, { type, description: '' })
  }
}

function isForProgram(url: string): boolean {
  return resolveAddress(url).kind === 'program' && resolveInternalPage(url) === 'webView'
}

/** Whether the text needs no tab: another program opens it, once the person has said so. */
export function leadsToProgram(text: string): boolean {
  const typed = joinBrokenLink(text).trim()
  return classifyAddressInput(typed) && isForProgram(buildPageRequest(typed).url)
}

/** Some are only on their way. */
function isOwnPage(url: string): boolean {
  const page = resolveInternalPage(url)
  return page !== 'webView' && ownPages.get(page) !== undefined
}
