/** Page translation: its entry in the page menu, its sign over the page, and its end with the page. */
import { Languages } from 'lucide-react'
import { aiAgentAvailable } from '../../ai/switch/ai_switch.ts'
import { currentTranslations, pair } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { pageMenu } from '../chrome/menus/page_menu.ts'
import { coveringPresentations, presentationProvider } from '../reader/presentation/presentation.ts'
import { sceneOverlays } from '../scene/scene_overlays.ts'
import { findTab } from '../tabs/open_tabs.ts'
import { addTabPageService } from '../tabs/page_services.ts'
import { activeTabIdProvider } from '../workspace/workspace.ts'
import { printTranslated } from './print_translated.ts'
import { TranslationSign } from './TranslationSign.tsx'
import {
  forgetTranslation,
  pauseTranslations,
  showOriginalPage,
  translatePage,
  translationInFrontProvider,
  translationPhaseProvider,
} from './translated_tabs.ts'

pageMenu.add('browser-page-translate-action', (get) => {
  const tab = findTab(get(activeTabIdProvider) ?? '')
  if (!tab || tab.isPrivate || !get(presentationProvider).hasLiveText) return undefined
  const { browser, notebookDetail } = currentTranslations()
  const phase = get(translationPhaseProvider)
  // The sign over the page leads back to the original.
  if (phase === 'paused' && get(aiAgentAvailable))
    return {
      title: pair('继续翻译', 'Continue Translating'),
      icon: Languages,
      onSelected: () => translatePage(tab),
    }
  // Also when AI has been turned off since.
  if (phase)
    return {
      title: notebookDetail.viewOriginal,
      icon: Languages,
      onSelected: () => showOriginalPage(tab.id),
    }
  return get(aiAgentAvailable)
    ? {
        title: browser.desktopChrome.controlCenter.translate,
        icon: Languages,
        onSelected: () => translatePage(tab),
      }
    : undefined
})

store.sub(aiAgentAvailable, () => {
  if (!store.get(aiAgentAvailable)) pauseTranslations()
})

coveringPresentations.add('translation', (get, { tab }, shown) => {
  const { print } = shown
  const translation = get(translationInFrontProvider)
  return print && translation && { ...shown, print: () => void printTranslated(tab.id, translation, print) }
})

sceneOverlays.add('pageTranslation', TranslationSign)

addTabPageService((tab) => {
  const forget = () => forgetTranslation(tab.id)
  tab.lifetime.addEventListener('abort', forget, { once: true })
  return { onWebViewCreated: forget, onPageCommitVisible: forget, onRenderProcessGone: forget }
})
