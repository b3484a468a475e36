/** The reader: a page's article over the page, its entry in the menu and its keys. */
import { atom, useAtomValue } from 'jotai'
import { BookOpen } from 'lucide-react'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'
import { presentActionError } from '../../../shell/action_errors.ts'
import { logWarning } from '../../../telemetry/app_logger.ts'
import { pageMenu } from '../../chrome/menus/page_menu.ts'
import { announceInPageMenu } from '../../chrome/menus/page_menu_news.ts'
import { onSystemBack } from '../../pages/fullscreen/system_back.ts'
import { overPage } from '../../scene/over_page.ts'
import { calmReasons } from '../../scene/scene_overlays.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { findTab } from '../../tabs/open_tabs.ts'
import { addTabPluginHandler } from '../../tabs/page_services.ts'
import { displayText, effectiveUrl, pageOf } from '../../tabs/tab_state.ts'
import { activeTabIdProvider, activeTabProvider } from '../../workspace/workspace.ts'
import { extractReadableArticle } from '../readability_bridge.ts'
import { ReaderPage } from './ReaderPage.tsx'
import { openReader, readerSessionsProvider } from './tab_readers.ts'

const texts = () => currentTranslations().browser.reader

async function showReader(tab: BrowserTabRuntime): Promise<void> {
  const { page, state } = tab
  if (!page) return
  const known = { url: effectiveUrl(state), title: displayText(state) }
  try {
    await openReader(tab, () => extractReadableArticle(page, known))
  } catch (error) {
    if (!tab.isPrivate) logWarning('reader_open_failed', { scope: 'BrowserReader', error })
    await presentActionError(error, texts().title, texts().unsupportedPage)
  }
}

pageMenu.add('browser-page-menu-reader-action', (get) => {
  const state = get(activeTabProvider)
  const tab = findTab(state?.tab.id ?? '')
  const isPage = state !== undefined && pageOf(state) === 'webView' && state.error === undefined
  return isPage && tab && !get(readerSessionsProvider).has(tab.id)
    ? { title: texts().showReader, icon: BookOpen, onSelected: () => showReader(tab) }
    : undefined
})

overPage.add('reader', ({ tabId }) => {
  const session = useAtomValue(readerSessionsProvider).get(tabId)
  return session && <ReaderPage session={session} />
})

const readerInFrontProvider = atom((get) => get(readerSessionsProvider).get(get(activeTabIdProvider) ?? ''))

calmReasons.add('reader', (get) => get(readerInFrontProvider) !== undefined)

onSystemBack('reader', () => {
  const session = store.get(readerInFrontProvider)
  if (session) void session.exit()
  return session !== undefined
})

addTabPluginHandler({
  pluginId: 'browser_readability_extractor',
  handle({ name, payload }, tab) {
    const { url } = (payload ?? {}) as { readonly url?: unknown }
    if (name === 'readerAvailable' && url === tab.page?.getUrl()) announceInPageMenu(tab.id)
  },
})
