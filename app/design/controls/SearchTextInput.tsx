import type { ComponentProps } from 'react'
import styles from './SearchTextInput.module.css'

interface SearchTextInputProps extends Omit<ComponentProps<'input'>, 'type' | 'onChange' | 'onSubmit'> {
  readonly placeholder: string
  readonly onChanged?: ((text: string) => void) | undefined
  /** Enter, or the search key of a keyboard on the screen. */
  readonly onSubmitted?: ((text: string) => void) | undefined
}

/** The bare input of every search: no frame, no padding. */
export function SearchTextInput({
  placeholder,
  onChanged,
  onSubmitted,
  onKeyDown,
  className = '',
  ...rest
}: SearchTextInputProps) {
  return (
    <input
      aria-label={placeholder}
      autoCapitalize="none"
      autoComplete="off"
      enterKeyHint="search"
      spellCheck={false}
      {...rest}
      type="search"
      placeholder={placeholder}
      className={`${styles.input} ${className}`}
      onChange={(event) => onChanged?.(event.target.value)}
      onKeyDown={(event) => {
        onKeyDown?.(event)
        if (event.key !== 'Enter' || event.nativeEvent.isComposing || !onSubmitted) return
        // What gets the keyboard now isn't pressed by the same key.
        event.preventDefault()
        onSubmitted(event.currentTarget.value)
      }}
    />
  )
}
