/** The reader: a page's article over the page, its entry in the menu and its keys. */
import { atom, useAtomValue } from 'jotai'
import { BookOpen } from 'lucide-react'
import type { EdgeColors } from '../../../../protocol/page_reports.ts'
import { presentActionError } from '../../../design/overlays/action_errors.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'
import { logWarning } from '../../../telemetry/app_logger.ts'
import { coveringEdgeColours } from '../../chrome/edge_colours.ts'
import { pageMenu } from '../../chrome/menus/page_menu.ts'
import { announceInPageMenu } from '../../chrome/menus/page_menu_news.ts'
import { onSystemBack, openPageCovers } from '../../pages/fullscreen/system_back.ts'
import { overPage } from '../../scene/over_page.ts'
import { calmReasons } from '../../scene/scene_overlays.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { findTab } from '../../tabs/open_tabs.ts'
import { addTabPluginHandler } from '../../tabs/page_services.ts'
import { activeTabIdProvider } from '../../workspace/workspace.ts'
import type { ExtractText } from '../page_article.ts'
import { coveringPresentations, presentationProvider } from '../presentation/presentation.ts'
import { printArticle } from './print_article.ts'
import { ReaderPage } from './ReaderPage.tsx'
import { ReaderPicture } from './ReaderPicture.tsx'
import { ReaderPreparing } from './ReaderPreparing.tsx'
import { paperColours } from './reader_look.ts'
import { readerPreferencesProvider, textSize } from './reader_records.ts'
import {
  ArticleGoneError,
  openingReadersProvider,
  openReader,
  readerSessionsProvider,
} from './tab_readers.ts'

const texts = () => currentTranslations().browser.reader

const readerInFrontProvider = atom((get) => get(readerSessionsProvider).get(get(activeTabIdProvider) ?? ''))

async function showReader(tab: BrowserTabRuntime, extract: ExtractText): Promise<void> {
  try {
    await openReader(tab, extract)
  } catch (error) {
    if (error instanceof ArticleGoneError) return
    if (!tab.isPrivate) logWarning('reader_open_failed', { scope: 'BrowserReader', error })
    await presentActionError(error, texts().title, texts().unsupportedPage)
  }
}

pageMenu.add('browser-page-menu-reader-action', (get) => {
  const { extractText } = get(presentationProvider)
  const tab = findTab(get(activeTabIdProvider) ?? '')
  return extractText && tab && !get(readerInFrontProvider)
    ? { title: texts().showReader, icon: BookOpen, onSelected: () => showReader(tab, extractText) }
    : undefined
})

/** The article has a search of its own, and letters of its own size. */
coveringPresentations.add('reader', (get, { tab }, { share, hasSite = false, hasLiveText = false }) => {
  const session = get(readerSessionsProvider).get(tab.id)
  return (
    session && {
      ...(share && { share }),
      print: () => void printArticle(session),
      hasSite,
      focus: () => session.focus(),
      zoom: textSize,
      hasLiveText,
      extractText: async () => session.original.article,
    }
  )
})

overPage.add('reader', ({ tabId, isOnCard }) => {
  const session = useAtomValue(readerSessionsProvider).get(tabId)
  const isOpening = useAtomValue(openingReadersProvider).has(tabId)
  const View = isOnCard ? ReaderPicture : ReaderPage
  if (session) return <View session={session} />
  return isOpening && !isOnCard ? <ReaderPreparing /> : undefined
})

/** The bars are made of the same paper. */
const paperProvider = atom((get): EdgeColors | undefined => {
  if (!get(readerInFrontProvider)) return undefined
  const { background } = paperColours[get(readerPreferencesProvider).paper]
  const colour = Number.parseInt(background.slice(1), 16) + 0xff000000
  return [colour, colour]
})
coveringEdgeColours.add('reader', paperProvider)

calmReasons.add('reader', (get) => get(readerInFrontProvider) !== undefined)

openPageCovers.add('reader', (get) => get(readerInFrontProvider) !== undefined)
onSystemBack('reader', (cause) => {
  const session = store.get(readerInFrontProvider)
  const selection = getSelection()
  // Whoever has selected text means that.
  if (session && cause === 'escape' && selection?.isCollapsed === false) selection.removeAllRanges()
  else if (session) void session.exit()
  return session !== undefined
})

addTabPluginHandler({
  pluginId: 'browser_readability_extractor',
  handle({ name, payload }, tab) {
    const { url } = (payload ?? {}) as { readonly url?: unknown }
    if (name === 'readerAvailable' && url === tab.page?.getUrl()) announceInPageMenu(tab.id)
  },
})
