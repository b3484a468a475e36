import { useState } from 'react'
import { OneLineInput } from '../../design/form/OneLineInput.tsx'
import { GlassAlertDialog } from '../../design/overlays/GlassAlertDialog.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import styles from './RenameNotebookDialog.module.css'

interface RenameNotebookDialogProps {
  readonly currentName: string
  /** Never with a blank name; without one when the person thought better of it. */
  readonly onDone: (name?: string) => void
}

export function RenameNotebookDialog({ currentName, onDone }: RenameNotebookDialogProps) {
  const { dialog, notebookDetail: texts } = useTexts()
  const [name, setName] = useState(currentName)
  const confirm = () => {
    if (name.trim()) onDone(name.trim())
  }
  return (
    <GlassAlertDialog
      title={texts.renameNotebook}
      actions={[
        { label: dialog.cancel, onPressed: () => onDone() },
        { label: dialog.confirm, onPressed: confirm, testId: 'confirm-rename-notebook' },
      ]}
    >
      <OneLineInput
        className={styles.field ?? ''}
        value={name}
        maxLength={80}
        placeholder={texts.renameNotebookPlaceholder}
        aria-label={texts.renameNotebookPlaceholder}
        data-testid="rename-notebook-field"
        onFocus={(event) => event.currentTarget.select()}
        onChanged={setName}
        onSubmitted={confirm}
      />
    </GlassAlertDialog>
  )
}
