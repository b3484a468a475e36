import type { LucideIcon } from 'lucide-react'
import { PressableBox } from '../press/PressableBox.tsx'
import styles from './KeypadKey.module.css'

interface KeypadKeyProps {
  /** A digit, or what the icon stands for. */
  readonly label: string
  /** Below the digit, as on a telephone. */
  readonly letters?: string
  readonly icon?: LucideIcon
  /** Its diameter in pixels. */
  readonly size: number
  /** A key without it is disabled. */
  readonly onTap?: (() => void) | undefined
  readonly 'data-testid'?: string
}

/** A round key for entering digits. */
export function KeypadKey({ label, letters, icon: Icon, size, onTap, 'data-testid': key }: KeypadKeyProps) {
  return (
    <PressableBox
      className={styles.key}
      borderRadius="50%"
      style={{ width: size, height: size }}
      aria-label={label}
      data-testid={key}
      onTap={onTap}
    >
      {Icon ? <Icon aria-hidden size={24} /> : <span className={styles.digit}>{label}</span>}
      {!Icon && letters && <span className={styles.letters}>{letters}</span>}
    </PressableBox>
  )
}
