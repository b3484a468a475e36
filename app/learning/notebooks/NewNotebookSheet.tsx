import { useState } from 'react'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { useDismissEnclosingSheet } from '../../design/overlays/sheet_scope.ts'
import { useTexts } from '../../l10n/l10n.ts'
import styles from './NewNotebookSheet.module.css'
import { NotebookNameField } from './NotebookNameField.tsx'

/** Closes its sheet with the name, which is never blank. */
export function NewNotebookSheet() {
  const texts = useTexts().browser.pageMenu.createNotebook
  const dismiss = useDismissEnclosingSheet()
  const [text, setText] = useState('')
  const name = text.trim()
  const confirm = () => {
    if (name) void dismiss(name)
  }
  return (
    <div className={styles.sheet}>
      <NotebookNameField
        value={text}
        placeholder={texts.placeholder}
        data-testid="browser-create-notebook-title-field"
        onChanged={setText}
        onSubmitted={confirm}
      />
      <GlassActionButton
        label={texts.confirm}
        width="100%"
        height={48}
        cornerRadius={24}
        background="var(--action)"
        data-testid="browser-create-notebook-confirm-button"
        onPressed={name ? confirm : undefined}
      />
    </div>
  )
}
