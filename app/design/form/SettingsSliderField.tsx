import { ValueSlider } from '../pieces/ValueSlider.tsx'
import styles from './SettingsSliderField.module.css'

interface SettingsSliderFieldProps {
  readonly label: string
  readonly value: number
  readonly onChanged: (value: number) => void
}

/** From 0 to 1 in ten steps. */
export function SettingsSliderField({ label, value, onChanged }: SettingsSliderFieldProps) {
  return (
    <>
      <ValueSlider
        semanticLabel={label}
        value={Math.min(Math.max(value, 0), 1)}
        divisions={10}
        onChanged={onChanged}
      />
      <output className={styles.value}>{value.toFixed(2)}</output>
    </>
  )
}
