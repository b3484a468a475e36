import { showGlassSheet } from '../../design/overlays/GlassPopupSheet.tsx'
import { currentTranslations } from '../../l10n/l10n.ts'
import { ChooseNotebookSheet } from './ChooseNotebookSheet.tsx'
import { endNotice } from './notices.ts'
import { type PageSource, takePage } from './take_page.tsx'

/** Puts what is in front into a notebook of the person's choice. */
export async function addPageToNotebook(source: PageSource): Promise<void> {
  endNotice()
  const { putInto } = takePage(source)
  const notebookId = await showGlassSheet<string>(() => ({
    title: currentTranslations().browser.pageMenu.pickNotebook.title,
    children: <ChooseNotebookSheet />,
  }))
  if (notebookId !== undefined) await putInto(notebookId)
}
