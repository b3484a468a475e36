import { currentTranslations } from '../../l10n/l10n.ts'
import { showLearningSheet } from '../kit/learning_sheet.tsx'
import { NotebookFromTextForm } from './NotebookFromTextForm.tsx'

/** Asks for a text to make a notebook from. */
export function newNotebook(): void {
  void showLearningSheet(() => ({
    title: currentTranslations().learningHome.fromText.title,
    children: <NotebookFromTextForm />,
  }))
}

/** Asks for one more text for a notebook. */
export function addTextTo(notebookId: string): void {
  void showLearningSheet(() => ({
    title: currentTranslations().learningHome.fromText.addTitle,
    children: <NotebookFromTextForm notebookId={notebookId} />,
  }))
}
