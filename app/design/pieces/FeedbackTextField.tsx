import { type ChangeEvent, type CSSProperties, type KeyboardEvent, useRef } from 'react'
import styles from './FeedbackTextField.module.css'

interface FeedbackTextFieldProps {
  readonly value: string
  readonly onChanged: (text: string) => void
  readonly placeholder: string
  readonly maxLength: number
  readonly maxLines: number
  readonly minLines?: number
  readonly isLocked?: boolean
  readonly 'data-testid'?: string
}

/** The outlined text field of the feedback form. */
export function FeedbackTextField({
  value,
  onChanged,
  placeholder,
  maxLength,
  maxLines,
  minLines = 1,
  isLocked = false,
  ...rest
}: FeedbackTextFieldProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const isSingleLine = maxLines === 1
  const goToNextField = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
    event.preventDefault()
    const fields = [...document.querySelectorAll<HTMLElement>('input, textarea')]
    fields[fields.indexOf(event.target as HTMLElement) + 1]?.focus()
  }
  return (
    <textarea
      {...rest}
      ref={field}
      className={styles.field}
      style={{ '--min-lines': minLines, '--max-lines': maxLines } as CSSProperties}
      value={value}
      onChange={(event: ChangeEvent<HTMLTextAreaElement>) =>
        onChanged(isSingleLine ? event.target.value.replaceAll(/[\r\n]+/g, ' ') : event.target.value)
      }
      placeholder={placeholder}
      aria-label={placeholder}
      maxLength={maxLength}
      readOnly={isLocked}
      rows={minLines}
      enterKeyHint={isSingleLine ? 'next' : 'enter'}
      onKeyDown={isSingleLine ? goToNextField : undefined}
    />
  )
}
