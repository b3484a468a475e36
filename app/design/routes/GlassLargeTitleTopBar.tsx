import { ChevronLeft, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { CircleIconButton } from '../buttons/CircleIconButton.tsx'
import styles from './GlassLargeTitleTopBar.module.css'

export interface GlassTopBarAction {
  readonly icon: LucideIcon
  readonly label: string
  readonly onPressed: () => void
  readonly testId?: string | undefined
  readonly iconColour?: string | undefined
}

interface GlassLargeTitleTopBarProps {
  readonly title: string
  readonly onBack?: (() => void) | undefined
  readonly backTestId?: string | undefined
  /** One button, or any view in its place. */
  readonly trailing?: GlassTopBarAction | ReactNode
  /** In pixels, on top of the window's own inset. */
  readonly topPadding?: number
  readonly bottomPadding?: number
  /** A small title between the buttons, in place of a large one below them. */
  readonly hasInlineTitle?: boolean
}

/** The top of a page: back, its title, and at most one action. */
export function GlassLargeTitleTopBar({
  title,
  onBack,
  backTestId,
  trailing,
  topPadding = 0,
  bottomPadding = 0,
  hasInlineTitle = false,
}: GlassLargeTitleTopBarProps) {
  const padding = { '--top-padding': `${topPadding}px`, '--bottom-padding': `${bottomPadding}px` }
  return (
    <header className={styles.bar} style={padding as object}>
      <div className={styles.frame} data-inline-title={hasInlineTitle || undefined}>
        {onBack && (
          <CircleIconButton
            icon={ChevronLeft}
            tooltip="Back"
            size={48}
            iconSize={24}
            iconColour="var(--secondary-foreground)"
            background="transparent"
            className={styles.back}
            data-testid={backTestId}
            onPressed={onBack}
          />
        )}
        <h1 className={styles.title}>{title}</h1>
        <div className={styles.trailing}>
          {isAction(trailing) ? <ActionButton {...trailing} /> : trailing}
        </div>
      </div>
    </header>
  )
}

function isAction(trailing: GlassTopBarAction | ReactNode): trailing is GlassTopBarAction {
  return typeof trailing === 'object' && trailing !== null && 'onPressed' in trailing
}

function ActionButton({ icon, label, onPressed, testId, iconColour }: GlassTopBarAction) {
  return (
    <CircleIconButton
      icon={icon}
      tooltip={label}
      size={48}
      iconSize={24}
      iconColour={iconColour}
      background="light-dark(#fff, var(--raised-surface))"
      shadow="0 6px 16px light-dark(rgb(0 0 0 / 12%), transparent)"
      data-testid={testId}
      onPressed={onPressed}
    />
  )
}
