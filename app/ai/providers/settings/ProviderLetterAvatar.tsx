import styles from './ProviderLetterAvatar.module.css'

/** Stands in for the sign of a provider. */
export function ProviderLetterAvatar({ name }: { readonly name: string }) {
  const [first = '?'] = name
  return (
    <span aria-hidden className={styles.avatar}>
      {first.toUpperCase()}
    </span>
  )
}
