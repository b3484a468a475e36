import type { CSSProperties, ReactNode } from 'react'
import { useLoadedPicture } from './use_loaded_picture.ts'

interface SizedImageViewProps {
  /** The address of the picture. */
  readonly source: string
  readonly loading: ReactNode
  readonly fallback: ReactNode
  /** Gets the picture as the background that covers whatever it is put on. */
  readonly children: (picture: CSSProperties) => ReactNode
}

/** Shows something only once its picture is there, and something else while it loads or when it can't be loaded. */
export function SizedImageView({ source, loading, fallback, children }: SizedImageViewProps) {
  const picture = useLoadedPicture(source)
  if (picture.source === undefined) return picture.hasFailed ? fallback : loading
  return children({ background: `center / cover no-repeat url(${JSON.stringify(picture.source)})` })
}
