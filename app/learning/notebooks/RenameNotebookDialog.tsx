import { useState } from 'react'
import { GlassAlertDialog } from '../../design/overlays/GlassAlertDialog.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import { NotebookNameField } from './NotebookNameField.tsx'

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
      <NotebookNameField
        value={name}
        placeholder={texts.renameNotebookPlaceholder}
        data-testid="rename-notebook-field"
        onChanged={setName}
        onSubmitted={confirm}
      />
    </GlassAlertDialog>
  )
}
