import styles from './FileName.module.css'

const lettersAtEnd = 10

/** Cut in its middle: what tells files apart, and says what they are, stands at the end. */
export function FileName({ name }: { readonly name: string }) {
  const end = [...name].slice(-lettersAtEnd).join('').trimStart()
  return (
    <span className={styles.name} dir="auto" title={name}>
      <span className={styles.start}>{name.slice(0, name.length - end.length)}</span>
      <span className={styles.end}>{end}</span>
    </span>
  )
}
