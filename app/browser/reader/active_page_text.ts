import { currentTranslations } from '../../l10n/l10n.ts'
import { StateError } from '../../platform/state_error.ts'
import { store } from '../../platform/store.ts'
import { logError } from '../../telemetry/app_logger.ts'
import { presentationProvider } from './presentation/presentation.ts'

/** What somebody studies of a page. */
export interface ExtractedPageText {
  readonly url: string
  readonly title: string
  readonly text: string
}

/** Of whatever the tab in front shows. Fails with a message for the person. */
export async function extractActivePageText(): Promise<ExtractedPageText> {
  const texts = currentTranslations().browser.workspace.articleExtraction
  const { extractText } = store.get(presentationProvider)
  if (!extractText) throw new StateError(texts.noPage)
  try {
    const { url, title, renderedContent } = await extractText()
    return { url, title, text: renderedContent }
  } catch (error) {
    if (error instanceof StateError) throw error
    logError('active_page_text_failed', error, 'BrowserReader')
    throw new StateError(texts.failed({ error: String(error) }))
  }
}
