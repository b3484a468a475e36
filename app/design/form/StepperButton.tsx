import { Minus, Plus } from 'lucide-react'
import { pair } from '../../l10n/l10n.ts'
import { PressableBox } from '../press/PressableBox.tsx'
import styles from './StepperButton.module.css'

interface StepperButtonProps {
  readonly direction: 'minus' | 'plus'
  /** What it counts, for a screen reader. */
  readonly of: string
  readonly onTap?: (() => void) | undefined
}

export function StepperButton({ direction, of: name, onTap }: StepperButtonProps) {
  const isMinus = direction === 'minus'
  const Icon = isMinus ? Minus : Plus
  return (
    <PressableBox
      className={styles.button}
      borderRadius={14}
      aria-label={isMinus ? pair(`减小${name}`, `Decrease ${name}`) : pair(`增大${name}`, `Increase ${name}`)}
      onTap={onTap}
    >
      <Icon aria-hidden size={18} />
    </PressableBox>
  )
}
