import { CircleCheck } from 'lucide-react'
import type { LearningNotebook } from '../../../protocol/learning/notebooks.ts'
import { titleText } from '../../browser/tabs/tab_state.ts'
import { activeTabProvider } from '../../browser/workspace/workspace.ts'
import { presentActionError } from '../../design/overlays/action_errors.ts'
import { showGlassSheet } from '../../design/overlays/GlassPopupSheet.tsx'
import { currentTranslations } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { within } from '../../platform/time_limit.ts'
import { learningRepository } from '../learning_repository.ts'
import { type NewNotebook, NewNotebookSheet } from './NewNotebookSheet.tsx'
import { endNotice, tell } from './notices.ts'
import { openNotebook } from './open_notebook.tsx'
import { type PageSource, takePage } from './take_page.tsx'

const texts = () => currentTranslations().browser.pageMenu.createNotebook

/** Asks for a name. None when the person thought better of it, or when it failed, which they have been told. */
export async function createNotebook(): Promise<LearningNotebook | undefined> {
  return (await askAndCreate(undefined))?.notebook
}

async function askAndCreate(pageTitle: string | undefined) {
  const wanted = await showGlassSheet<NewNotebook>(() => ({
    title: texts().title,
    children: <NewNotebookSheet pageTitle={pageTitle} />,
  }))
  if (wanted === undefined) return undefined
  const created = await learningRepository.createNotebook(wanted.name)
  if (created.outcome === 'failure') await presentActionError(created.error, texts().failedTitle)
  return created.outcome === 'success' ? { notebook: created.value, hasPage: wanted.hasPage } : undefined
}

/** Nobody waits for a better name than the tab's. */
const soonMs = 300

/** Whoever begins one at a page mostly does so for that page. */
export async function createFromMenu(page: PageSource): Promise<void> {
  endNotice()
  const taken = page.findFile || page.extractText ? takePage(page) : undefined
  const tab = store.get(activeTabProvider)
  const tabTitle = tab ? titleText(tab) : ''
  const title = within(soonMs, taken?.articleTitle() ?? Promise.resolve(tabTitle)).catch(() => tabTitle)
  const created = await askAndCreate(taken && (await title))
  if (!created) return
  const { notebook, hasPage } = created
  if (taken && hasPage) return taken.putInto(notebook.id)
  tell(CircleCheck, texts().success, {
    action: {
      label: currentTranslations().notebookDetail.flow.openNotebook,
      onPressed: () => void openNotebook(notebook.id),
      testId: 'open-new-notebook',
    },
  })
}
