import type { CSSProperties } from 'react'
import styles from './LessonAnswerField.module.css'

interface LessonAnswerFieldProps {
  /** What was written so far. What is being written stays, whatever this becomes. */
  readonly initialText: string
  readonly placeholder: string
  /** It can be read and copied, and changes no more. */
  readonly isLocked?: boolean
  readonly minLines?: number
  readonly maxLines: number
  readonly onChanged: (text: string) => void
  readonly 'data-testid'?: string
}

/** Where somebody answers in their own words. It grows with them. */
export function LessonAnswerField({
  initialText,
  placeholder,
  isLocked = false,
  minLines = 1,
  maxLines,
  onChanged,
  ...rest
}: LessonAnswerFieldProps) {
  return (
    <textarea
      {...rest}
      className={styles.field}
      style={{ '--min-lines': minLines, '--max-lines': maxLines } as CSSProperties}
      defaultValue={initialText}
      readOnly={isLocked}
      placeholder={placeholder}
      aria-label={placeholder}
      rows={minLines}
      onChange={({ target }) => onChanged(target.value)}
    />
  )
}
