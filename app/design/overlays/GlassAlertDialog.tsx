import type { LucideIcon } from 'lucide-react'
import { type ReactNode, useRef } from 'react'
import { useDialog } from 'react-aria/useDialog'
import { Phrase } from '../pieces/Phrase.tsx'
import { PressableBox } from '../press/PressableBox.tsx'
import { GlassSurface } from '../surface/GlassSurface.tsx'
import styles from './GlassAlertDialog.module.css'

export interface GlassAlertAction {
  readonly label: string
  readonly icon?: LucideIcon | undefined
  /** Deletes, ends or risks something: it is red, and never has the focus by itself. */
  readonly isDestructive?: boolean | undefined
  /** It gives something away: a key that was meant for something else must not press it. */
  readonly isGranting?: boolean | undefined
  /** An action without it is disabled. */
  readonly onPressed?: (() => void) | undefined
  readonly testId?: string | undefined
}

interface GlassAlertDialogProps {
  readonly title: ReactNode
  readonly children?: ReactNode
  /** The last one is what the dialog suggests. */
  readonly actions: readonly GlassAlertAction[]
}

/** The card of a question or a message. `showGlassAlert` also opens it. */
export function GlassAlertDialog({ title, children, actions }: GlassAlertDialogProps) {
  const dialog = useRef<HTMLDivElement>(null)
  const { dialogProps, titleProps, contentProps } = useDialog({ role: 'alertdialog' }, dialog)
  const safeAction = actions.findLast(
    ({ isDestructive, isGranting, onPressed }) => !isDestructive && !isGranting && onPressed,
  )
  /** A press on the card takes it from there. Whoever marks a part of the text wants to copy that. */
  const giveKeyboardBack = () => {
    if (document.activeElement !== dialog.current || !getSelection()?.isCollapsed) return
    dialog.current?.querySelector<HTMLElement>('[data-autofocus]')?.focus({ preventScroll: true })
  }
  return (
    <div {...dialogProps} ref={dialog} className={styles.dialog} onPointerUp={giveKeyboardBack}>
      <GlassSurface glass cornerRadius={28} colour="light-dark(#fff, #302e2c)" className={styles.frame}>
        <header className={styles.header}>
          <h2 {...titleProps}>
            <Phrase>{title}</Phrase>
          </h2>
          {children && (
            <div {...contentProps}>
              <Phrase>{children}</Phrase>
            </div>
          )}
        </header>
        {actions.length > 0 && (
          <div className={styles.actions} data-side-by-side={actions.length === 2 || undefined}>
            {actions.map((action) => (
              <AlertActionButton
                key={action.label}
                {...action}
                isPrimary={action === actions.at(-1)}
                hasFocus={action === safeAction}
              />
            ))}
          </div>
        )}
      </GlassSurface>
    </div>
  )
}

interface AlertActionButtonProps extends GlassAlertAction {
  readonly isPrimary: boolean
  readonly hasFocus: boolean
}

function AlertActionButton({ icon: Icon, label, ...action }: AlertActionButtonProps) {
  return (
    <PressableBox
      onTap={action.onPressed}
      borderRadius={22}
      className={styles.action}
      data-testid={action.testId}
      data-autofocus={action.hasFocus || undefined}
      data-kind={action.isDestructive ? 'destructive' : action.isPrimary ? 'primary' : undefined}
      data-primary={action.isPrimary || undefined}
    >
      {Icon && <Icon aria-hidden size={18} />}
      <span>{label}</span>
    </PressableBox>
  )
}
