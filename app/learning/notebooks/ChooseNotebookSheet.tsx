import { useAtomValue } from 'jotai'
import { Plus } from 'lucide-react'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { useDismissEnclosingSheet } from '../../design/overlays/sheet_scope.ts'
import { useTexts } from '../../l10n/l10n.ts'
import { FlowPrimaryButton } from '../kit/flow_buttons.tsx'
import { LearningListLoadFailureView, LearningListLoadingView } from '../kit/learning_list_status.tsx'
import { notebookListProvider } from '../learning_reads.ts'
import styles from './ChooseNotebookSheet.module.css'
import { createNotebook } from './create_notebook.tsx'
import { NotebookRow } from './NotebookRow.tsx'

/** Closes its sheet with the id of the notebook. */
export function ChooseNotebookSheet() {
  const { pageMenu } = useTexts().browser
  const dismiss = useDismissEnclosingSheet()
  const { value: notebooks, error } = useAtomValue(notebookListProvider)
  const create = async () => {
    const notebook = await createNotebook()
    if (notebook) void dismiss(notebook.id)
  }
  if (!notebooks)
    return error === undefined ? <LearningListLoadingView /> : <LearningListLoadFailureView error={error} />
  const CreateButton = notebooks.length === 0 ? FlowPrimaryButton : GlassActionButton
  return (
    <>
      <div className={styles.list}>
        {notebooks.map((notebook) => (
          <NotebookRow
            key={notebook.id}
            notebook={notebook}
            onTap={() => void dismiss(notebook.id)}
            data-testid="pick-notebook"
          />
        ))}
      </div>
      <div className={styles.create}>
        {notebooks.length === 0 && <p>{pageMenu.pickNotebook.empty}</p>}
        <CreateButton
          icon={Plus}
          label={pageMenu.actions.createNotebook}
          onPressed={() => void create()}
          data-testid="create-notebook-for-page"
        />
      </div>
    </>
  )
}
