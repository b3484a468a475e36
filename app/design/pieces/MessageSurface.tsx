import styles from './MessageSurface.module.css'
import { Phrase } from './Phrase.tsx'

interface MessageSurfaceProps {
  readonly title?: string | undefined
  readonly message?: string | undefined
  readonly 'data-testid'?: string
}

/** Fills the place of a page that is not there; without both texts it is just a blank surface. */
export function MessageSurface({ title, message, ...rest }: MessageSurfaceProps) {
  return (
    <div {...rest} className={styles.surface}>
      {title !== undefined && message !== undefined && (
        <>
          <h2>{title}</h2>
          <p>
            <Phrase>{message}</Phrase>
          </p>
        </>
      )}
    </div>
  )
}
