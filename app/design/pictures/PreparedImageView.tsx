import type { ComponentProps, ReactNode } from 'react'
import { useLoadedPicture } from './use_loaded_picture.ts'

interface PreparedImageViewProps extends Omit<ComponentProps<'img'>, 'src'> {
  /** The address of the picture. */
  readonly source: string
  /** Until the picture can be drawn, and for good when it can't be loaded. */
  readonly placeholder?: ReactNode
}

/** A picture that is there as a whole or not at all, and that a part of the window waits for before it moves. */
export function PreparedImageView({ source, placeholder, alt = '', style, ...rest }: PreparedImageViewProps) {
  const picture = useLoadedPicture(source)
  if (!picture.source) return placeholder
  const cover = { objectFit: 'cover', ...style } as const
  return <img draggable={false} decoding="sync" {...rest} src={picture.source} alt={alt} style={cover} />
}
