/** Notebooks made of a person's own material: where they are listed, and how pages and documents come into them. */
import { BookOpen, BookPlus, Check, FileSearch, Plus } from 'lucide-react'
import { aiAgentAvailable } from '../../ai/switch/ai_switch.ts'
import { pageMenu, siteTools } from '../../browser/chrome/menus/page_menu.ts'
import type { PageArticle } from '../../browser/reader/page_article.ts'
import { presentationProvider } from '../../browser/reader/presentation/presentation.ts'
import { startPageSectionEntries } from '../../browser/start_page/start_page_door.ts'
import { showGlassSheet } from '../../design/overlays/GlassPopupSheet.tsx'
import { currentTranslations } from '../../l10n/l10n.ts'
import { addPageToNotebook, canBeLearned } from './add_page.tsx'
import { createNotebook } from './create_notebook.tsx'
import { ExtractedContentPreview } from './ExtractedContentPreview.tsx'
import { LearningListSection } from './LearningListSection.tsx'
import { endNotice, tell } from './notices.ts'
import { openNotebook } from './open_notebook.tsx'

const texts = () => currentTranslations().browser.pageMenu

startPageSectionEntries.add('learning', {
  title: () => currentTranslations().browser.bookmarkHome.learningList,
  icon: BookOpen,
  Section: LearningListSection,
  isOfferedProvider: aiAgentAvailable,
})

pageMenu.add('browser-page-menu-create-notebook-action', (get) =>
  get(aiAgentAvailable)
    ? { title: texts().actions.createNotebook, icon: Plus, onSelected: createFromMenu }
    : undefined,
)

pageMenu.add('browser-page-menu-join-notebook-action', (get) => {
  const presentation = get(presentationProvider)
  return get(aiAgentAvailable) && canBeLearned(presentation)
    ? {
        title: texts().actions.joinNotebook,
        icon: BookPlus,
        onSelected: () => addPageToNotebook(presentation),
      }
    : undefined
})

siteTools.add('browser-page-extracted-content-preview-action', (get) => {
  const { extractText } = get(presentationProvider)
  return get(aiAgentAvailable) && extractText
    ? {
        title: texts().popup.previewExtractedContent,
        icon: FileSearch,
        onSelected: () => previewContent(extractText),
      }
    : undefined
})

async function createFromMenu(): Promise<void> {
  endNotice()
  const notebook = await createNotebook()
  if (!notebook) return
  tell(Check, texts().createNotebook.success, {
    action: {
      label: currentTranslations().notebookDetail.flow.openNotebook,
      onPressed: () => void openNotebook(notebook.id),
      testId: 'open-new-notebook',
    },
  })
}

async function previewContent(extract: () => Promise<PageArticle>): Promise<void> {
  endNotice()
  await showGlassSheet(() => ({
    label: texts().popup.extractedContentPreview,
    presentation: 'bottomAnchored',
    scrollable: false,
    children: <ExtractedContentPreview extract={extract} />,
  }))
}
