import { type ComponentProps, useRef } from 'react'
import { useCaretBehindText } from './caret_behind_text.ts'
import styles from './OneLineInput.module.css'

interface OneLineInputProps extends Omit<ComponentProps<'input'>, 'onChange' | 'onSubmit'> {
  readonly value: string
  readonly onChanged: (text: string) => void
  readonly onSubmitted: () => void
}

/** The field that a sheet was opened for: it has the keyboard, behind the last letter. */
export function OneLineInput({ onChanged, onSubmitted, className = '', ...rest }: OneLineInputProps) {
  const input = useRef<HTMLInputElement>(null)
  useCaretBehindText(input)
  return (
    <input
      autoComplete="off"
      enterKeyHint="done"
      spellCheck={false}
      {...rest}
      ref={input}
      className={`${styles.input} ${className}`}
      data-autofocus
      onChange={(event) => onChanged(event.target.value)}
      onKeyDown={(event) => {
        if (event.key === 'Enter' && !event.nativeEvent.isComposing) onSubmitted()
      }}
    />
  )
}
