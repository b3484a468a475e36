import { ChevronsUpDown } from 'lucide-react'
import { PressableBox } from '../press/PressableBox.tsx'
import styles from './SettingsPickerTrigger.module.css'

interface SettingsPickerTriggerProps {
  /** What holds now. */
  readonly label: string
  /** What is chosen here, for a screen reader. */
  readonly name: string
  readonly onOpen: () => void
  readonly 'data-testid'?: string
}

/** The pill that opens a menu of choices. */
export function SettingsPickerTrigger({ label, name, onOpen, ...key }: SettingsPickerTriggerProps) {
  return (
    <PressableBox
      {...key}
      className={styles.pill}
      borderRadius={18}
      aria-label={`${name}: ${label}`}
      onTap={onOpen}
    >
      <span className={styles.label}>{label}</span>
      <ChevronsUpDown aria-hidden size={12} />
    </PressableBox>
  )
}
