import { type ComponentProps, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { useReadiness } from './readiness_gate.ts'

interface PreparedImageViewProps extends Omit<ComponentProps<'img'>, 'src' | 'ref'> {
  /** The address of the picture. */
  readonly source: string
  /** Until the picture can be drawn, and for good when it can't be loaded. */
  readonly placeholder?: ReactNode
}

/** A picture that a part of the window waits for before it moves. */
export function PreparedImageView({ source, placeholder, alt = '', style, ...rest }: PreparedImageViewProps) {
  const gate = useReadiness()?.gate
  const image = useRef<HTMLImageElement>(null)
  const [isReady, setIsReady] = useState(false)

  // biome-ignore lint/correctness/useExhaustiveDependencies: another source is another picture
  useLayoutEffect(() => {
    const decoding = (image.current as HTMLImageElement).decode()
    gate?.track(decoding)
    let isLatest = true
    const show = (ready: boolean) => () => isLatest && setIsReady(ready)
    decoding.then(show(true), show(false))
    return () => {
      isLatest = false
    }
  }, [source, gate])
  return (
    <>
      {!isReady && placeholder}
      <img
        draggable={false}
        {...rest}
        ref={image}
        src={source}
        alt={alt}
        style={{ objectFit: 'cover', ...style, ...(!isReady && { display: 'none' }) }}
      />
    </>
  )
}
