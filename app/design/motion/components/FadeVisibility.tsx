import type { ComponentProps } from 'react'
import { mergeRefs } from 'react-aria/mergeRefs'
import { easeOutCubic } from '../curves.ts'
import { useWhile } from '../use_animated_value.ts'
import { useFlagMotion } from '../use_flag_motion.ts'
import { useMotionStyle } from '../use_motion_style.ts'
import { GlassAwareFade } from './GlassAwareFade.tsx'

interface FadeVisibilityProps extends ComponentProps<'div'> {
  readonly visible: boolean
  /** Glass inside keeps the picture behind it while it fades; what isn't glass doesn't fade then. */
  readonly holdsGlass?: boolean
}

const seenPart = (value: number) => easeOutCubic(easeOutCubic(value))

/** Fades in and out. Once hidden, its content is gone. */
export function FadeVisibility({ visible, holdsGlass = false, ref, ...rest }: FadeVisibilityProps) {
  const fade = useFlagMotion(visible, { durationMs: 180 })
  const isSeen = useWhile(fade, (value) => seenPart(value) > 0.001)
  const plainFade = useMotionStyle([fade], (value) => (holdsGlass ? {} : { opacity: seenPart(value) }))
  if (!visible && !isSeen) return null
  if (holdsGlass)
    return <GlassAwareFade {...rest} ref={ref} opacity={fade} curve={seenPart} inert={!visible} />
  return <div {...rest} ref={mergeRefs<HTMLDivElement>(plainFade, ref)} inert={!visible} />
}
