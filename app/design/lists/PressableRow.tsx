import type { ComponentProps } from 'react'
import { PressableBox } from '../press/PressableBox.tsx'
import styles from './PressableRow.module.css'

interface PressableRowProps extends Omit<ComponentProps<'div'>, 'onClick' | 'role'> {
  readonly onTap?: (() => void) | undefined
}

/** The ground of every row in a list: a button where a tap does something, else plain content. */
export function PressableRow({ onTap, className = '', ...rest }: PressableRowProps) {
  const row = { ...rest, className: `${styles.row} ${className}` }
  return onTap ? <PressableBox {...row} onTap={onTap} /> : <div {...row} />
}
