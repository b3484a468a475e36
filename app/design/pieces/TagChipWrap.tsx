import styles from './TagChipWrap.module.css'

export function TagChipWrap({ items }: { readonly items: readonly { readonly label: string }[] }) {
  return (
    <ul className={styles.wrap}>
      {items.map(({ label }) => (
        <li key={label}>{label}</li>
      ))}
    </ul>
  )
}
