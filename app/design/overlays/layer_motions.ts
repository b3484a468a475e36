import { type Curve, cubicBezier, easeOutCubic, linear, type MotionStyle } from '../motion/motion.ts'
import type { GlassModalPresentation } from './overlay_stack.ts'

/** How a layer looks between gone (0) and there (1). */
interface LayerMotion {
  readonly curve: Curve
  readonly layer: (shown: number) => MotionStyle
  readonly barrier: (shown: number) => MotionStyle
  readonly content: (shown: number) => MotionStyle
}

const still: LayerMotion = { curve: linear, layer: () => ({}), barrier: () => ({}), content: () => ({}) }

/** The eased way in, played backwards on the way out. */
const dialog: LayerMotion = {
  ...still,
  layer: (shown) => ({ opacity: easeOutCubic(shown) }),
  content: (shown) => ({ scale: shown === 1 ? 'none' : 1.2 - 0.2 * easeOutCubic(shown) }),
}

/** Fast at first, both ways. */
const pageCurve = cubicBezier(0.32, 0.72, 0, 1)

export const layerMotions: Readonly<Record<GlassModalPresentation, LayerMotion>> = {
  centered: dialog,
  panel: dialog,
  framedPage: {
    ...dialog,
    content: (shown) => ({ scale: shown === 1 ? 'none' : 0.96 + 0.04 * easeOutCubic(shown) }),
  },
  fullScreen: still,
  heroPage: still,
  fullScreenHorizontalSlide: {
    ...still,
    layer: (shown) => ({ translate: shown === 1 ? 'none' : `${100 * (1 - easeOutCubic(shown))}% 0` }),
  },
  page: {
    ...still,
    curve: pageCurve,
    barrier: (shown) => ({ opacity: shown }),
    content: (shown) => ({ translate: shown === 1 ? 'none' : `${100 * (1 - shown)}% 0` }),
  },
  dialogPage: {
    ...still,
    curve: pageCurve,
    content: (shown) => ({ translate: shown === 1 ? 'none' : `0 ${100 * (1 - shown)}%` }),
  },
}
