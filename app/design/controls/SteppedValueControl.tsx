import type { ReactNode } from 'react'
import { pair } from '../../l10n/l10n.ts'
import { PressableBox } from '../press/PressableBox.tsx'
import styles from './SteppedValueControl.module.css'
import { isReached, neighbouringSteps } from './value_steps.ts'

interface SteppedValueControlProps {
  /** What is set, such as "line height", for a screen reader. */
  readonly name: string
  readonly value: number
  /** Rising. */
  readonly steps: readonly number[]
  /** An icon or a letter. */
  readonly decreaseGlyph: ReactNode
  readonly increaseGlyph: ReactNode
  readonly onChanged: (value: number) => void
}

/** A value with a few steps, and a button for each direction. */
export function SteppedValueControl({
  name,
  value,
  steps,
  decreaseGlyph,
  increaseGlyph,
  onChanged,
}: SteppedValueControlProps) {
  const { below, above } = neighbouringSteps(value, steps)
  const button = (label: string, glyph: ReactNode, target: number | undefined) => (
    <PressableBox
      className={styles.button}
      borderRadius={10}
      aria-label={label}
      onTap={target === undefined ? undefined : () => onChanged(target)}
    >
      {glyph}
    </PressableBox>
  )
  return (
    <div className={styles.control}>
      {button(pair(`减小${name}`, `Decrease ${name}`), decreaseGlyph, below)}
      <div aria-hidden className={styles.steps}>
        {steps.map((step) => (
          <span key={step} data-reached={isReached(step, value) || undefined} />
        ))}
      </div>
      {button(pair(`增大${name}`, `Increase ${name}`), increaseGlyph, above)}
    </div>
  )
}
