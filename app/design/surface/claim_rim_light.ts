import type { MotionStyle } from '../motion/motion.ts'

export interface RimStrengths {
  readonly baseStrength: number
  readonly pulseStrength: number
}

type Colour = readonly [red: number, green: number, blue: number]

const basePalette: readonly Colour[] = [
  [0.282, 0.722, 1],
  [0.482, 0.38, 1],
  [1, 0.286, 0.722],
  [1, 0.604, 0.267],
]
const pulsePalette: readonly Colour[] = [
  [1, 0.702, 0.278],
  [1, 0.369, 0.384],
  [1, 0.522, 0.439],
  [1, 0.369, 0.384],
]

/** The rim's colours at a phase of its pulse, as a style. */
export function claimRimLight(phase: number, strengths: RimStrengths, emphasised: boolean): MotionStyle {
  const angle = phase * 2 * Math.PI
  const base = strengths.baseStrength
  const pulse = strengths.pulseStrength * (0.84 + 0.16 * Math.cos(angle))
  const total = base + pulse
  if (total === 0) return { '--rim-strength': 0 }
  const colours = basePalette.map((colour, index) => {
    const channels = colour.map((channel, at) => {
      const pulsing = pulsePalette[index]?.[at] ?? 0
      return Math.round(((channel * base + pulsing * pulse) / total) * 255)
    })
    return `rgb(${channels.join(' ')})`
  })
  // Sweeps begin at the right here, in CSS at the top.
  const start = angle * base + Math.PI / 2
  return {
    '--rim-strength': total * (emphasised ? 1 : 0.88),
    '--rim-light': `conic-gradient(from ${start.toFixed(3)}rad, ${[...colours, colours[0]].join(', ')})`,
  }
}
