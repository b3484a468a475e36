import { useState } from 'react'
import { useTexts } from '../../l10n/l10n.ts'
import styles from './NumberField.module.css'
import { numberText, readNumber } from './number_text.ts'
import { SettingsTextFieldBox } from './SettingsTextFieldBox.tsx'
import { StepperButton } from './StepperButton.tsx'

interface NumberFieldProps {
  readonly label: string
  readonly placeholder: string | undefined
  readonly value: number | undefined
  /** Hears of none when the field has been emptied. */
  readonly onChanged: (value: number | undefined) => void
}

/** Any number, typed or counted. */
export function NumberField({ label, placeholder, value, onChanged }: NumberFieldProps) {
  const texts = useTexts().settingsFields
  const [text, setText] = useState(() => numberText(value))
  const [seen, setSeen] = useState(value)
  // What is being typed says the value already: rewritten, "3" would be "3.0" before the next digit comes.
  if (seen !== value) {
    setSeen(value)
    if (readNumber(text) !== value) setText(numberText(value))
  }
  const type = (typed: string) => {
    setText(typed)
    const read = readNumber(typed)
    if (read !== value && (read !== undefined || typed.trim() === '')) onChanged(read)
  }
  const step = (by: number) => onChanged((value ?? 0) + by)
  return (
    <div className={styles.field}>
      <SettingsTextFieldBox
        label={label}
        placeholder={placeholder ?? texts.numberPlaceholder}
        value={text}
        onChanged={type}
        inputMode="decimal"
      />
      <StepperButton direction="minus" of={label} onTap={() => step(-1)} />
      <StepperButton direction="plus" of={label} onTap={() => step(1)} />
    </div>
  )
}
