import type { ComponentProps } from 'react'
import { OneLineInput } from '../../design/form/OneLineInput.tsx'
import styles from './NotebookNameField.module.css'

interface NotebookNameFieldProps
  extends Pick<ComponentProps<typeof OneLineInput>, 'value' | 'onChanged' | 'onSubmitted'> {
  readonly placeholder: string
  readonly 'data-testid': string
}

export const longestName = 80

/** A name that is there already is selected: most people write another one. */
export function NotebookNameField(props: NotebookNameFieldProps) {
  return (
    <OneLineInput
      {...props}
      className={styles.field ?? ''}
      maxLength={longestName}
      aria-label={props.placeholder}
      onFocus={(event) => event.currentTarget.select()}
    />
  )
}
