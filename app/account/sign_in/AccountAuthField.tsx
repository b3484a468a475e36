import type { LucideIcon } from 'lucide-react'
import { type ComponentProps, useLayoutEffect, useRef } from 'react'
import styles from './AccountAuthField.module.css'

interface AccountAuthFieldProps
  extends Pick<ComponentProps<'input'>, 'type' | 'inputMode' | 'autoComplete' | 'name' | 'readOnly'> {
  readonly label: string
  readonly icon: LucideIcon
  readonly value: string
  readonly onChanged: (text: string) => void
  readonly isDisabled: boolean
  /** Has the keyboard as soon as it is there. */
  readonly isFirst?: boolean
  /** What was sent came to nothing: the first field gets the keyboard back. */
  readonly isRefused?: boolean
  readonly 'data-testid': string
}

/** One line of the form. Its names are what password managers look for. */
export function AccountAuthField({
  label,
  icon: Icon,
  onChanged,
  isDisabled,
  isFirst = false,
  isRefused = false,
  ...rest
}: AccountAuthFieldProps) {
  const input = useRef<HTMLInputElement>(null)
  useLayoutEffect(() => {
    if (isFirst) input.current?.focus({ preventScroll: true })
  }, [isFirst])
  useLayoutEffect(() => {
    if (isFirst && isRefused) input.current?.focus({ preventScroll: true })
  }, [isFirst, isRefused])
  return (
    <label className={styles.field}>
      <Icon aria-hidden size={18} />
      <input
        {...rest}
        ref={input}
        placeholder={label}
        aria-label={label}
        autoCapitalize="none"
        autoCorrect="off"
        spellCheck={false}
        // A disabled field would lose the keyboard with each step.
        aria-disabled={isDisabled || undefined}
        data-autofocus={isFirst || undefined}
        onChange={(event) => !isDisabled && onChanged(event.target.value)}
      />
    </label>
  )
}
