import styles from './ShimmerStatusText.module.css'

interface ShimmerStatusTextProps {
  readonly text: string
  /** A light passes over it: somebody is at work. */
  readonly isActive: boolean
}

export function ShimmerStatusText({ text, isActive }: ShimmerStatusTextProps) {
  return (
    <span className={styles.text} data-active={isActive || undefined}>
      {text}
    </span>
  )
}
