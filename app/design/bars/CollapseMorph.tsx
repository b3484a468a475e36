import type { ReactNode } from 'react'
import { GlassAwareFade } from '../motion/components/GlassAwareFade.tsx'
import { useMotionStyle } from '../motion/motion.ts'
import { collapsedOpacity, collapsedShape } from './collapse_shape.ts'
import type { ScrollCollapseController } from './scroll_collapse.ts'

interface CollapseMorphProps {
  readonly controller: ScrollCollapseController
  readonly className?: string | undefined
  readonly children: ReactNode
}

/** A floating bar, or a part of it, that gives way when the page scrolls. */
export function CollapseMorph({ controller, className = '', children }: CollapseMorphProps) {
  const morph = useMotionStyle([controller.collapse, controller.stretch], (collapse, stretch) => {
    if (collapse === 0 && stretch === 0) return { translate: 'none', scale: 'none', pointerEvents: '' }
    const { opacity, scaleX, scaleY, shiftY } = collapsedShape(collapse, stretch, controller.extentPx)
    return {
      translate: `0 ${shiftY}px`,
      scale: `${scaleX} ${scaleY}`,
      pointerEvents: opacity < 0.5 ? 'none' : '',
    }
  })
  return (
    <GlassAwareFade ref={morph} className={className} opacity={controller.collapse} curve={collapsedOpacity}>
      {children}
    </GlassAwareFade>
  )
}
