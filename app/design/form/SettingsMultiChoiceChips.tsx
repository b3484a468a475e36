import { Check } from 'lucide-react'
import { PressableBox } from '../press/PressableBox.tsx'
import styles from './SettingsMultiChoiceChips.module.css'
import type { BrowserSettingsOption } from './settings_field.ts'

interface SettingsMultiChoiceChipsProps {
  readonly options: readonly BrowserSettingsOption[]
  /** Values that are no option's stay where they are. */
  readonly selected: readonly string[]
  readonly onChanged: (selected: readonly string[]) => void
}

export function SettingsMultiChoiceChips({ options, selected, onChanged }: SettingsMultiChoiceChipsProps) {
  const toggle = (value: string) => {
    const place = selected.indexOf(value)
    onChanged(place < 0 ? [...selected, value] : selected.toSpliced(place, 1))
  }
  return (
    <div className={styles.chips}>
      {options.map(({ value, label }) => (
        <PressableBox
          key={value}
          className={styles.chip}
          borderRadius={17}
          aria-pressed={selected.includes(value)}
          onTap={() => toggle(value)}
        >
          {selected.includes(value) && <Check aria-hidden size={14} />}
          {label}
        </PressableBox>
      ))}
    </div>
  )
}
