import { ChevronDown } from 'lucide-react'
import type { ReactNode } from 'react'
import { SliverReveal } from '../motion/components/SliverReveal.tsx'
import { PressableBox } from '../press/PressableBox.tsx'
import styles from './CollapsibleSectionHeader.module.css'

interface CollapsibleSectionHeaderProps {
  readonly title: string
  readonly trailing?: ReactNode
  readonly isExpanded?: boolean
  /** Without it the section can't be folded. */
  readonly onToggle?: (() => void) | undefined
  /** What the section holds. */
  readonly children?: ReactNode
  readonly 'data-testid'?: string
}

const durationMs = 220

/** The name of a section, which folds it. */
export function CollapsibleSectionHeader({
  title,
  trailing,
  isExpanded = false,
  onToggle,
  children,
  ...rest
}: CollapsibleSectionHeaderProps) {
  return (
    <>
      <PressableBox
        {...rest}
        className={styles.header}
        aria-expanded={onToggle && isExpanded}
        onTap={onToggle}
      >
        <span className={styles.title}>{title}</span>
        {trailing}
        {onToggle && <ChevronDown aria-hidden size={11} className={styles.chevron} />}
      </PressableBox>
      {children !== undefined && (
        <SliverReveal isOpen={isExpanded} durationMs={durationMs}>
          {children}
        </SliverReveal>
      )}
    </>
  )
}
