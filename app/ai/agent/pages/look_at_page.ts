import { type AgentPageLook, agentPageCommands } from '../../../../protocol/agent_page_words.ts'
import type {
  AgentPageView,
  AgentPageViewWish,
  AskedPage,
  OtherPage,
} from '../../../../protocol/agent_pages.ts'
import { isOnSites, siteOf } from '../../../../protocol/agent_sites.ts'
import { protectedPageKind } from '../../../../protocol/protected_pages.ts'
import { extractActivePageText } from '../../../browser/reader/active_page_text.ts'
import { shownPdf } from '../../../browser/reader/pdf/tab_documents.ts'
import type { BrowserTabRuntime } from '../../../browser/tabs/browser_tab.ts'
import { homeUrl } from '../../../browser/tabs/internal_pages.ts'
import { findTab } from '../../../browser/tabs/open_tabs.ts'
import { displayText, effectiveUrl, pageOf } from '../../../browser/tabs/tab_state.ts'
import { activeTabIdProvider, restoreWorkspace } from '../../../browser/workspace/workspace.ts'
import { store } from '../../../platform/store.ts'
import { within } from '../../../platform/time_limit.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import { cutText, readPageText } from '../../tools/page_text.ts'
import { textOfDocument } from '../../tools/read_document.ts'
import { attend, attendedTab } from './attended_tab.ts'

const answerLimitMs = 10_000
const lookEveryMs = 100
const forPerson = 'This page is for the person alone'

export async function viewAgentPage(wish: AgentPageViewWish): Promise<AgentPageView> {
  if (wish.asked) return viewAsked(wish.asked, wish)
  if (wish.tabId === undefined) return viewFront(wish)
  const tab = await agentTab(wish.tabId)
  return viewTab(tab, wish)
}

/** A tab that the core lets an assistant use. The core may know it before the window does. */
export async function agentTab(tabId: string): Promise<BrowserTabRuntime> {
  if (!findTab(tabId)) await restoreWorkspace()
  const tab = findTab(tabId)
  if (!tab) throw new Error('this tab has closed')
  if (tab.isPrivate) throw new Error('this tab is private: nothing of it may be read')
  attend(tab)
  return tab
}

/** What the tab in front shows. Nothing of a private one ever leaves the window. */
async function viewFront(wish: AgentPageViewWish): Promise<AgentPageView> {
  const tab = frontTab()
  if (hasLivePage(tab)) return viewTab(tab, wish, true)
  const known = { url: effectiveUrl(tab.state), title: displayText(tab.state) }
  const { text, ...page } = cutText({ ...known, ...(await extractActivePageText()) })
  return { tabId: tab.id, ...page, isLoading: tab.state.isLoading, content: text, above: 0, below: 0 }
}

/** Nobody has asked about the page to which the person has turned meanwhile. */
function viewAsked({ tabId, url }: AskedPage, wish: AgentPageViewWish): Promise<AgentPageView> {
  const tab = findTab(tabId)
  if (!tab) throw new Error('the person has closed the page that they asked about')
  if (placeOf(effectiveUrl(tab.state)) !== placeOf(url))
    throw new Error('the person has left the page that they asked about: its tab shows another one')
  if (store.get(activeTabIdProvider) === tabId) return viewFront(wish)
  if (tab.isPrivate) throw new Error('this tab is private: nothing of it may be read')
  return viewTab(tab, wish, true)
}

/** A site may change its own addresses at any time. */
function placeOf(url: string): string {
  return siteOf(url) ?? (url || homeUrl).replace(/#.*/, '')
}

async function readShownDocument(
  tab: BrowserTabRuntime,
  known: { readonly url: string; readonly title: string },
): Promise<string> {
  const document = shownPdf(tab)
  if (!document) return 'The document has to be loaded anew: open its address again.'
  for (const endMs = Date.now() + answerLimitMs; document.isComing && Date.now() < endMs; )
    await new Promise((resolve) => setTimeout(resolve, lookEveryMs))
  return (await textOfDocument(document, known, tab.lifetime)).text
}

/** For what reads a page in other ways than by its text. Without a tab it is the one in front. */
export async function pageToRead(
  tabId: string | undefined,
): Promise<{ readonly url: string; readonly page: VexlanWebViewController }> {
  const tab = tabId === undefined ? frontTab() : await agentTab(tabId)
  const url = effectiveUrl(tab.state)
  if (pageOf(tab.state) !== 'webView' || tab.state.error !== undefined)
    throw new Error('there is no web page')
  if (protectedPageKind(url) !== undefined) throw new Error(`${forPerson}.`)
  if (attendedTab(tab.id)?.dialog) throw new Error('the page waits for the answer to its dialog')
  return { url, page: tab.openPage() }
}

/** Another one that comes to the front now would get what the person is typing. */
export async function isPageInUse(): Promise<boolean> {
  const page = findTab(store.get(activeTabIdProvider) ?? '')?.page
  return (await page?.callEngine(agentPageCommands.isInUse, {}, false)) ?? false
}

function frontTab(): BrowserTabRuntime {
  const tab = findTab(store.get(activeTabIdProvider) ?? '')
  if (!tab) throw new Error('there is no page in front')
  if (tab.isPrivate) throw new Error('the page in front is private: nothing of it may be read')
  return tab
}

function hasLivePage({ state, page }: BrowserTabRuntime): boolean {
  return pageOf(state) === 'webView' && page !== undefined && state.error === undefined
}

export async function viewTab(
  tab: BrowserTabRuntime,
  { search, wantsText }: Omit<AgentPageViewWish, 'tabId'> = {},
  isInFront = false,
): Promise<AgentPageView> {
  const { state } = tab
  const url = effectiveUrl(state)
  const view = {
    tabId: tab.id,
    url,
    title: displayText(state),
    isLoading: state.isLoading,
    above: 0,
    below: 0,
  }
  const dialog = attendedTab(tab.id)?.dialog
  // The page stands still until it is answered.
  if (dialog) return { ...view, content: '', dialog: { kind: dialog.kind, message: dialog.message } }
  if (pageOf(state) === 'pdfViewer') return { ...view, content: await readShownDocument(tab, view) }
  if (pageOf(state) !== 'webView') return { ...view, content: 'This tab has no web page yet.' }
  if (state.error !== undefined) return { ...view, content: 'The page could not be loaded.' }
  if (!isInFront && protectedPageKind(url) !== undefined)
    return { ...view, content: `${forPerson}: hand the tab over to them.` }
  const page = tab.openPage()
  if (wantsText) {
    const marked = isInFront ? await markedText(page) : ''
    return { ...view, content: `${marked}${(await readPageText(page)).text}` }
  }
  const nothing: AgentPageLook = { content: '', above: 0, below: 0, frames: [] }
  const looking = within(answerLimitMs, page.callEngine(agentPageCommands.look, { search }, nothing)).catch(
    () => ({ ...nothing, content: 'The page does not answer. Perhaps it computes something, or hangs.' }),
  )
  // It may ask something meanwhile, and then it answers nobody else.
  const seen = await Promise.race([looking, attendedTab(tab.id)?.untilDialog ?? looking])
  if (seen) {
    const { frames, ...shown } = seen
    return { ...view, ...shown, otherPages: otherPagesIn(frames, url) }
  }
  return viewTab(tab, { search }, isInFront)
}

/** A question about "this paragraph" is about the one that the person has marked. */
async function markedText(page: VexlanWebViewController): Promise<string> {
  const text = (await within(answerLimitMs, page.selectedText()).catch(() => '')).trim()
  return text && `The person has marked in the page: “${text}”\n\nThe whole page:\n\n`
}

export function otherPagesIn(frames: AgentPageLook['frames'], pageUrl: string): OtherPage[] {
  const site = siteOf(pageUrl)
  const isOwn = (url: string) => site !== undefined && isOnSites(url, [site])
  return frames.flatMap(({ url, isClosed, isOfPerson }) =>
    isClosed || isOwn(url) ? [] : { url, isOfPerson },
  )
}
