import { Circle, CircleCheck } from 'lucide-react'
import { PressableBox } from '../press/PressableBox.tsx'
import frame from './field_frame.module.css'
import styles from './SettingsChoiceList.module.css'
import type { BrowserSettingsOption } from './settings_field.ts'

interface SettingsChoiceListProps {
  readonly options: readonly BrowserSettingsOption[]
  readonly value: string
  /** Hears of the chosen one again when it is tapped. */
  readonly onChanged: (value: string) => void
}

/** Choices that need a line each. */
export function SettingsChoiceList({ options, value: current, onChanged }: SettingsChoiceListProps) {
  return options.map(({ value, label }) => {
    const isChosen = value === current
    const Mark = isChosen ? CircleCheck : Circle
    return (
      <PressableBox
        key={value}
        className={`${frame.frame} ${styles.choice}`}
        borderRadius={14}
        aria-pressed={isChosen}
        onTap={() => onChanged(value)}
      >
        <Mark aria-hidden size={20} className={styles.mark} />
        <span>{label}</span>
      </PressableBox>
    )
  })
}
