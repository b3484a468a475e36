import styles from './FileName.module.css'

const lettersAtEnd = 10

/** Cut in its middle: what tells files apart, and says what they are, stands at the end. */
export function FileName({ name }: { readonly name: string }) {
  const letters = [...name]
  return (
    <span className={styles.name} dir="auto" title={name}>
      <span className={styles.start}>{letters.slice(0, -lettersAtEnd).join('')}</span>
      <span className={styles.end}>{letters.slice(-lettersAtEnd).join('')}</span>
    </span>
  )
}
