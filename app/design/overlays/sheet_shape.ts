import type { MotionStyle } from '../motion/motion.ts'

/** Between gone (0) and open (1) the card slides; pulled or sprung beyond, it stretches upwards. */
export function sheetShape(position: number): MotionStyle {
  const stretch = position > 1 ? 0.15 * (1 - Math.exp((position - 1) / -0.15)) : 0
  return {
    '--sheet-position': position,
    translate: position < 1 ? `0 ${(1 - position) * 100}%` : 'none',
    scale: stretch > 0 ? `${1 - 0.65 * stretch} ${1 + stretch}` : 'none',
  }
}

/** What a release means, at this position and downward speed in card heights per second. */
export function staysOpen(position: number, downwardVelocity: number): boolean {
  return position >= 0.7 && downwardVelocity <= 1.5
}

/** Where a pointer brings the card that moved by this many card heights; beyond open it hardly follows. */
export function draggedPosition(position: number, downwardHeights: number): number {
  const isPulledUp = position >= 1 && downwardHeights < 0
  return position - downwardHeights * (isPulledUp ? 0.05 : 1)
}
