import styles from './AmbientGlow.module.css'

/** A soft light on what it lies in, around one point. */
export function AmbientGlow({ className = '' }: { readonly className?: string | undefined }) {
  return <span aria-hidden className={`${styles.glow} ${className}`} />
}
