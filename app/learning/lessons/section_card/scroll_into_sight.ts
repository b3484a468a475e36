import { reducesMotion } from '../../../design/motion/motion.ts'

/** What has just come, and no further than that takes. */
export function scrollIntoSight(element: Element | null): void {
  element?.scrollIntoView({ block: 'nearest', behavior: reducesMotion() ? 'instant' : 'smooth' })
}
