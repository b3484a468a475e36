import type { ReactNode } from 'react'
import { PressableBox } from '../../design/press/PressableBox.tsx'
import styles from './AccountGlassCard.module.css'

interface AccountGlassCardProps {
  readonly onTap?: (() => void) | undefined
  /** Drawn over the card's colour. */
  readonly gradient?: string | undefined
  readonly cornerRadius: number
  readonly borderColour?: string | undefined
  readonly padding?: number
  readonly className?: string | undefined
  readonly children: ReactNode
  readonly 'data-testid'?: string | undefined
}

/** What holds together on the pages of the account. */
export function AccountGlassCard({
  onTap,
  gradient,
  cornerRadius,
  borderColour,
  padding = 0,
  className = '',
  ...rest
}: AccountGlassCardProps) {
  const look = {
    className: `${styles.card} ${className}`,
    style: { backgroundImage: gradient, borderColor: borderColour, borderRadius: cornerRadius, padding },
  }
  return onTap ? (
    <PressableBox {...rest} {...look} borderRadius={cornerRadius} onTap={onTap} />
  ) : (
    <div {...rest} {...look} />
  )
}
