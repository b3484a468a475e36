import { X } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import { showGlassSheet } from '../../design/overlays/GlassPopupSheet.tsx'
import { useDismissEnclosingSheet } from '../../design/overlays/sheet_scope.ts'
import { HairlineDivider } from '../../design/pieces/dividers.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import { FlowIconButton } from './flow_buttons.tsx'
import styles from './notebook_sheet.module.css'

interface NotebookSheetFrameProps {
  readonly title: string
  /** Stays in sight below what scrolls. */
  readonly footer?: ReactNode
  readonly children: ReactNode
  readonly 'data-testid'?: string
}

/** The content of every sheet of a notebook; `showNotebookSheet` opens one. */
export function NotebookSheetFrame({ title, footer, children, ...key }: NotebookSheetFrameProps) {
  const texts = useTexts().dialog
  const dismiss = useDismissEnclosingSheet()
  const titleId = useId()
  return (
    <section {...key} aria-labelledby={titleId} className={styles.frame}>
      <header className={styles.head}>
        <h2 id={titleId}>{title}</h2>
        <FlowIconButton
          icon={X}
          label={texts.cancel}
          onPressed={() => void dismiss()}
          data-testid="notebook-sheet-close"
        />
      </header>
      <HairlineDivider />
      <div className={styles.body}>{children}</div>
      {footer && (
        <>
          <HairlineDivider />
          <div className={styles.footer}>{footer}</div>
        </>
      )}
    </section>
  )
}

/** Resolves once it has gone. Described by a function, so that its texts follow the language. */
export function showNotebookSheet(describe: () => { label: string; children: ReactNode }): Promise<void> {
  return showGlassSheet(() => ({ ...describe(), scrollable: false }))
}
