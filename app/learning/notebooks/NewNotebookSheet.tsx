import { useState } from 'react'
import { cutText } from '../../../protocol/page_lengths.ts'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { GlassSwitch } from '../../design/controls/GlassSwitch.tsx'
import { useDismissEnclosingSheet } from '../../design/overlays/sheet_scope.ts'
import { pair, useTexts } from '../../l10n/l10n.ts'
import styles from './NewNotebookSheet.module.css'
import { longestName, NotebookNameField } from './NotebookNameField.tsx'

export interface NewNotebook {
  /** Never blank. */
  readonly name: string
  /** The page in front goes into it. */
  readonly hasPage: boolean
}

interface NewNotebookSheetProps {
  /** Of the page in front, if it is offered: most such notebooks are called like it. */
  readonly pageTitle: string | undefined
}

/** Closes its sheet with a `NewNotebook`. */
export function NewNotebookSheet({ pageTitle }: NewNotebookSheetProps) {
  const offersPage = pageTitle !== undefined
  const texts = useTexts().browser.pageMenu.createNotebook
  const dismiss = useDismissEnclosingSheet()
  const [text, setText] = useState(cutText(pageTitle ?? '', longestName))
  const [hasPage, setHasPage] = useState(offersPage)
  const name = text.trim()
  const addsPage = pair('同时加入当前页面', 'Add the page in front')
  const confirm = () => {
    if (name) void dismiss({ name, hasPage } satisfies NewNotebook)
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
      {offersPage && (
        <div className={styles.page}>
          <span aria-hidden>{addsPage}</span>
          <GlassSwitch
            value={hasPage}
            label={addsPage}
            onChanged={setHasPage}
            data-testid="new-notebook-takes-page"
          />
        </div>
      )}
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
