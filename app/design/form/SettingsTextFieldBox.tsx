import frame from './field_frame.module.css'
import styles from './SettingsTextFieldBox.module.css'

interface SettingsTextFieldBoxProps {
  readonly value: string
  readonly onChanged: (text: string) => void
  readonly placeholder: string
  /** What is typed here, for a screen reader. */
  readonly label: string
  /** Shows a bullet for each letter. */
  readonly isObscured?: boolean
  /** With more than one, the box grows with its text. */
  readonly lines?: number
  readonly inputMode?: 'text' | 'decimal' | 'url'
  /** The cursor has gone elsewhere. */
  readonly onLeft?: () => void
  readonly autoFocus?: boolean
  readonly 'data-testid'?: string
}

export function SettingsTextFieldBox({
  value,
  onChanged,
  label,
  isObscured = false,
  lines = 1,
  onLeft,
  ...rest
}: SettingsTextFieldBoxProps) {
  const field = {
    ...rest,
    value,
    'aria-label': label,
    autoComplete: 'off',
    spellCheck: false,
    onBlur: onLeft,
    onChange: (event: { target: { value: string } }) => onChanged(event.target.value),
  }
  return lines > 1 ? (
    <textarea {...field} rows={lines} className={`${frame.frame} ${styles.field} ${styles.growing}`} />
  ) : (
    <input
      {...field}
      type={isObscured ? 'password' : 'text'}
      className={`${frame.frame} ${styles.field} ${styles.line}`}
    />
  )
}
