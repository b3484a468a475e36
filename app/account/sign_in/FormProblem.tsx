import styles from './FormProblem.module.css'

/** Why it didn't go on. */
export function FormProblem({ text }: { readonly text: string | undefined }) {
  return (
    <p role="alert" className={styles.problem} data-testid={text && 'account-flow-error'}>
      {text}
    </p>
  )
}
