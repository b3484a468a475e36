import { type ComponentProps, useLayoutEffect, useRef } from 'react'
import { playAnimation } from '../play_animation.ts'

interface PanelSlideInProps extends ComponentProps<'div'> {
  /** In pixels, from below; a negative one comes from above. */
  readonly distance: number
}

/** Slides into its place when it is first shown. */
export function PanelSlideIn({ distance, ...rest }: PanelSlideInProps) {
  const panel = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: it comes in once
  useLayoutEffect(() => {
    const start = { translate: `0 ${distance}px`, offset: 0 }
    if (distance !== 0) void playAnimation(panel.current as HTMLDivElement, [start], { durationMs: 240 })
  }, [])
  return <div {...rest} ref={panel} />
}
