import { X } from 'lucide-react'
import { type ReactNode, useEffect } from 'react'
import { currentTranslations } from '../../l10n/l10n.ts'
import { GlassActionButton } from '../buttons/GlassActionButton.tsx'
import { useGlassModal } from '../overlays/glass_modal_scope.ts'
import { useDismissEnclosingSheet } from '../overlays/sheet_scope.ts'
import { Phrase } from '../pieces/Phrase.tsx'
import styles from './QuestionSheet.module.css'

interface QuestionSheetProps {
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

/** What a sheet asks: a title, the question, and two buttons. */
export function QuestionSheet({
  title,
  description,
  children,
  confirmLabel,
  onConfirm,
  cancelKey,
  confirmKey,
  className = '',
  ...key
}: QuestionSheetProps) {
  const dismiss = useDismissEnclosingSheet()
  const { holdKeys } = useGlassModal()
  useEffect(holdKeys, [holdKeys])
  const cancel = () => void dismiss()
  const cancelLabel = currentTranslations().dialog.cancel
  return (
    <div {...key} className={`${styles.sheet} ${className}`}>
      <header className={styles.head}>
        <div>
          <h2>{title}</h2>
          {description && (
            <p>
              <Phrase>{description}</Phrase>
            </p>
          )}
        </div>
        <GlassActionButton icon={X} iconSize={14} label={cancelLabel} height={34} onPressed={cancel} />
      </header>
      {children}
      <div className={styles.buttons}>
        <GlassActionButton
          label={cancelLabel}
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
