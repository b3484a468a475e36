import type { ComponentProps } from 'react'
import { mergeRefs } from 'react-aria/mergeRefs'
import { easeOutCubic } from '../curves.ts'
import { useWhile } from '../use_animated_value.ts'
import { useFlagMotion } from '../use_flag_motion.ts'
import { useMotionStyle } from '../use_motion_style.ts'

interface FadeVisibilityProps extends ComponentProps<'div'> {
  readonly visible: boolean
}

const seenPart = (value: number) => easeOutCubic(easeOutCubic(value))

/** Fades in and out. Once hidden, its content is gone. */
export function FadeVisibility({ visible, ref, ...rest }: FadeVisibilityProps) {
  const fade = useFlagMotion(visible, { durationMs: 180 })
  const isSeen = useWhile(fade, (value) => seenPart(value) > 0.001)
  const style = useMotionStyle([fade], (value) => ({ opacity: seenPart(value) }))
  if (!visible && !isSeen) return null
  return <div {...rest} ref={mergeRefs<HTMLDivElement>(style, ref)} inert={!visible} />
}
