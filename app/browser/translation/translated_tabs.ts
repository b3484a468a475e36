import { atom } from 'jotai'
import { CircleAlert, Languages } from 'lucide-react'
import type { TranslationProgress } from '../../../protocol/page_translation.ts'
import { agentSettingsProvider, loadAiSettings } from '../../ai/providers/configuration/ai_settings.ts'
import { openAiSettings } from '../../ai/providers/settings/AiSettingsPage.tsx'
import { ensureAiEnabled } from '../../ai/switch/ai_switch.ts'
import { presentActionError } from '../../design/overlays/action_errors.ts'
import { showBrowserToast } from '../../design/overlays/toasts.ts'
import { type AppLocale, currentTranslations, languageOfReader, pair } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { browserPageFindService } from '../find/page_find_service.ts'
import { readAnew } from '../reader/reader/tab_readers.ts'
import type { BrowserTabRuntime } from '../tabs/browser_tab.ts'
import { activeTabIdProvider } from '../workspace/workspace.ts'
import { PageTranslation, type TranslationFailure } from './page_translation.ts'

interface TranslatedTab {
  readonly translation: PageTranslation
  /** How far it has come since the press; `paused` until somebody wants the rest. */
  readonly phase: TranslationProgress | 'paused'
}

const translatedTabs = atom<ReadonlyMap<string, TranslatedTab>>(new Map())

/** How far the translation of the tab in front is. */
export const translationPhaseProvider = atom(
  (get) => get(translatedTabs).get(get(activeTabIdProvider) ?? '')?.phase,
)

/** The one of the tab in front. */
export const translationInFrontProvider = atom(
  (get) => get(translatedTabs).get(get(activeTabIdProvider) ?? '')?.translation,
)

/** Of a tab whose translation has stopped, with the way on. */
const notices = new Map<string, () => void>()

function endNotice(tabId: string): void {
  notices.get(tabId)?.()
  notices.delete(tabId)
}

function update(tabId: string, phase: TranslatedTab['phase'], translation: PageTranslation): void {
  store.set(translatedTabs, (tabs) => new Map(tabs).set(tabId, { translation, phase }))
}

function take(tabId: string): PageTranslation | undefined {
  const translation = store.get(translatedTabs).get(tabId)?.translation
  if (!translation) return undefined
  const others = new Map(store.get(translatedTabs))
  others.delete(tabId)
  store.set(translatedTabs, others)
  return translation
}

export async function translatePage(tab: BrowserTabRuntime): Promise<void> {
  const { page } = tab
  if (!page || tab.isPrivate) return
  endNotice(tab.id)
  try {
    ensureAiEnabled()
    if (!store.get(agentSettingsProvider)?.models.length) await loadAiSettings()
    if (store.get(agentSettingsProvider)?.models.length === 0) return tellOfMissingModel(tab.id)
    const known = store.get(translatedTabs).get(tab.id)?.translation
    const translation = known ?? listenTo(tab, page)
    update(tab.id, 'begun', translation)
    const { start, hasPdf } = await translation.begin(languageOfReader())
    if (start === 'begun') void readAnew(tab.id)
    if (store.get(translatedTabs).get(tab.id)?.translation !== translation) return
    if (start !== 'begun') take(tab.id)?.end()
    if (hasPdf) {
      const text = pair('页面中的 PDF 无法翻译', 'The PDF in this page can’t be translated')
      showBrowserToast(Languages, text, { testId: 'page-translation-pdf' })
    } else if (start !== 'begun')
      showBrowserToast(Languages, reasons[start](), { testId: 'page-translation-needless' })
  } catch (error) {
    take(tab.id)?.end()
    await presentActionError(error, currentTranslations().browser.desktopChrome.controlCenter.translate)
  }
}

function tellOfMissingModel(tabId: string): void {
  const text = pair('翻译页面需要 AI 模型', 'Translating needs an AI model')
  const label = currentTranslations().notebookDetail.conversationEmptyConfigure
  const action = { label, testId: 'page-translation-set-up', onPressed: () => void openAiSettings() }
  notices.set(tabId, showBrowserToast(Languages, text, { testId: 'page-translation-no-model', action }))
}

/** Somebody wants nothing more to be asked of a model. */
export function pauseTranslations(): void {
  for (const [tabId, { translation, phase }] of store.get(translatedTabs)) {
    translation.pause()
    if (phase !== 'whole') update(tabId, 'paused', translation)
  }
}

const reasons = {
  readable: () => {
    const nameIn = (locale: AppLocale) =>
      new Intl.DisplayNames(locale, { type: 'language' }).of(languageOfReader())
    return pair(`此页面已是${nameIn('zh')}`, `This page is already in ${nameIn('en')}`)
  },
  refused: () => pair('此网站不允许翻译此页面', 'This page asks not to be translated'),
  empty: () => pair('此页面没有可翻译的文字', 'There is no text to translate here'),
}

export async function showOriginalPage(tabId: string): Promise<void> {
  await take(tabId)?.showOriginal()
  void readAnew(tabId)
}

/** The page has gone. */
export function forgetTranslation(tabId: string): void {
  endNotice(tabId)
  take(tabId)?.end()
}

function listenTo(tab: BrowserTabRuntime, page: NonNullable<BrowserTabRuntime['page']>): PageTranslation {
  const goOn = () => void translatePage(tab)
  const isInFront = () => store.get(activeTabIdProvider) === tab.id
  const notify = (...notice: Parameters<typeof showBrowserToast>) => {
    endNotice(tab.id)
    notices.set(tab.id, showBrowserToast(...notice))
  }
  const pause = () => {
    if (store.get(translatedTabs).has(tab.id)) update(tab.id, 'paused', translation)
  }
  const translation: PageTranslation = new PageTranslation(page, {
    progressed(progress) {
      const phase = store.get(translatedTabs).get(tab.id)?.phase
      // What the page adds later, or shows to who scrolls, is no news.
      if (phase !== 'begun' && (phase !== 'inSight' || progress !== 'whole')) return
      update(tab.id, progress, translation)
      // Words that somebody looks for may be there only now. They may be reading elsewhere meanwhile.
      if (progress === 'whole' && isInFront()) void browserPageFindService.searchAgain('reopened')
    },
    changed: () => void readAnew(tab.id),
    failed(code, hasTexts) {
      // Nobody would know what to go back from.
      if (!hasTexts) void showOriginalPage(tab.id)
      else pause()
      // The sign says it when they come back to what they can read already.
      if (hasTexts && !isInFront()) return
      notify(CircleAlert, failureText(code), {
        iconColour: 'var(--danger)',
        testId: 'page-translation-failure',
        action: { label: currentTranslations().app.retry, testId: 'page-translation-retry', onPressed: goOn },
      })
    },
    lettersSpent() {
      pause()
      if (!isInFront()) return
      notify(
        Languages,
        pair('页面很长，后面的内容尚未翻译', 'This page is very long. The rest is not translated yet'),
        {
          testId: 'page-translation-pause',
          action: { label: pair('继续', 'Continue'), testId: 'page-translation-continue', onPressed: goOn },
        },
      )
    },
  })
  return translation
}

function failureText(code: TranslationFailure): string {
  const { execution } = currentTranslations().errors.conversation
  // The text for it speaks of a conversation.
  return execution[code === 'modelLimitExceeded' ? 'model' : code]
}
