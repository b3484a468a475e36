import styles from './LetterAvatar.module.css'

interface LetterAvatarProps {
  readonly letters: string
  readonly size: number
  readonly colour?: string | undefined
}

/** Stands in for a picture that somebody or something lacks. */
export function LetterAvatar({ letters, size, colour }: LetterAvatarProps) {
  return (
    <span
      aria-hidden
      className={styles.avatar}
      style={{
        width: size,
        height: size,
        borderRadius: size / 4,
        background: colour,
        fontSize: size * 0.58,
        fontWeight: size <= 24 ? 500 : 300,
      }}
    >
      {letters}
    </span>
  )
}
