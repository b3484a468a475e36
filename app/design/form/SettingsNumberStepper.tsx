import frame from './field_frame.module.css'
import styles from './SettingsNumberStepper.module.css'
import { StepperButton } from './StepperButton.tsx'

interface SettingsNumberStepperProps {
  readonly label: string
  readonly value: number
  readonly onChanged: (value: number) => void
}

const max = 100

/** A whole number from 0 to 100. */
export function SettingsNumberStepper({ label, value, onChanged }: SettingsNumberStepperProps) {
  const step = (by: number) => onChanged(Math.min(Math.max(value + by, 0), max))
  return (
    <div className={`${frame.frame} ${styles.stepper}`}>
      <StepperButton direction="minus" of={label} onTap={value > 0 ? () => step(-1) : undefined} />
      <output className={styles.value}>{value.toFixed()}</output>
      <StepperButton direction="plus" of={label} onTap={value < max ? () => step(1) : undefined} />
    </div>
  )
}
