import styles from './AmbientGlow.module.css'

/** A light where the finger is. */
export function AmbientGlow() {
  return <span aria-hidden className={styles.glow} />
}
