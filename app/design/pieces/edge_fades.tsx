import type { CSSProperties } from 'react'
import styles from './edge_fades.module.css'

interface EdgeFadeProps {
  readonly height: number | string
  readonly className?: string
}

/** Lets scrolling content vanish into the colour at the bottom of its container. */
export function VerticalFade({
  colour,
  height,
  className = '',
}: EdgeFadeProps & { readonly colour: string }) {
  const style = { height, '--fade-colour': colour } as CSSProperties
  return <div aria-hidden className={`${styles.fade} ${className}`} style={style} />
}

/** Blurs scrolling content ever more towards the top of its container. */
export function TopProgressiveBlur({ height, className = '' }: EdgeFadeProps) {
  return (
    <div aria-hidden className={`${styles.blur} ${className}`} style={{ height }}>
      <span />
      <span />
      <span />
    </div>
  )
}
