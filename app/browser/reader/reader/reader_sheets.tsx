import { wordsToFind } from '../../../../protocol/words_to_find.ts'
import { markedText } from '../../../design/markdown/marked_text.ts'
import { showGlassSheet } from '../../../design/overlays/GlassPopupSheet.tsx'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { latestSearch } from '../../find/latest_searches.ts'
import { ArticleSearchSheet } from './ArticleSearchSheet.tsx'
import { ReaderContentsPanel } from './ReaderContentsPanel.tsx'
import { ReadingSettingsSheet } from './ReadingSettingsSheet.tsx'
import type { ReaderSession } from './reader_session.ts'

const texts = () => currentTranslations().browser.reader

/** The article behind them stays as bright as it is read: it shows at once what is chosen or found. */
const overArticle = { dimsBehind: false } as const

export function openReadingSettings(): void {
  void showGlassSheet(() => ({
    ...overArticle,
    label: texts().settings,
    children: <ReadingSettingsSheet />,
  }))
}

export function openReaderContents(session: ReaderSession): void {
  void showGlassSheet(() => ({
    ...overArticle,
    label: texts().outline,
    scrollable: false,
    children: <ReaderContentsPanel session={session} />,
  }))
}

/** It begins with what is selected, or else with what was searched for last, here or on a page. */
export function openArticleSearch(session: ReaderSession): void {
  const query = wordsToFind(markedText()) || latestSearch(session.tab.isPrivate)
  if (query && !document.activeElement?.matches('input')) session.update({ query })
  const id = `search of ${session.tab.id}`
  void showGlassSheet(
    () => ({
      ...overArticle,
      label: texts().search,
      scrollable: false,
      children: <ArticleSearchSheet session={session} />,
    }),
    { id },
  )
}
