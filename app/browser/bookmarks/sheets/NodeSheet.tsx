import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { useDismissEnclosingSheet } from '../../../design/overlays/sheet_scope.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import styles from './NodeSheet.module.css'

interface NodeSheetProps {
  readonly title: string
  readonly description?: string
  readonly children: ReactNode
  readonly confirmLabel: string
  /** None while there is nothing to confirm. */
  readonly onConfirm: (() => void) | undefined
  readonly cancelKey: string
  readonly confirmKey: string
  readonly className?: string | undefined
  readonly 'data-testid'?: string
}

/** Asks something about a bookmark or folder: a title, the question, and two buttons. */
export function NodeSheet({
  title,
  description,
  children,
  confirmLabel,
  onConfirm,
  cancelKey,
  confirmKey,
  className = '',
  ...key
}: NodeSheetProps) {
  const texts = useTexts().browser.bookmarks
  const dismiss = useDismissEnclosingSheet()
  const cancel = () => void dismiss()
  return (
    <div {...key} className={`${styles.sheet} ${className}`}>
      <header className={styles.head}>
        <div>
          <h2>{title}</h2>
          {description && <p>{description}</p>}
        </div>
        <GlassActionButton icon={X} iconSize={14} label={texts.cancel} height={34} onPressed={cancel} />
      </header>
      {children}
      <div className={styles.buttons}>
        <GlassActionButton
          label={texts.cancel}
          height={52}
          width="100%"
          data-testid={cancelKey}
          onPressed={cancel}
        />
        <GlassActionButton
          label={confirmLabel}
          height={52}
          width="100%"
          background="var(--action)"
          data-testid={confirmKey}
          onPressed={onConfirm}
        />
      </div>
    </div>
  )
}
