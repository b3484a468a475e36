/** How bright people see a colour, from 0 to 1. Its channels go from 0 to 1 as well. */
export function luminance(channels: readonly number[]): number {
  const [red = 0, green = 0, blue = 0] = channels.map((channel) =>
    channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4,
  )
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

export function luminanceOf(argb: number): number {
  return luminance([16, 8, 0].map((shift) => ((argb >>> shift) & 0xff) / 255))
}

/** Dark text and light text, whichever is easier to read there. */
export const textOn = { light: 0xff1b1b1f, dark: 0xfffaf8f5 } as const

/** Whether the ground is a light or a dark one for whoever writes on it. */
export function schemeOf(ground: number): keyof typeof textOn {
  return contrast(ground, textOn.light) >= contrast(ground, textOn.dark) ? 'light' : 'dark'
}

function contrast(one: number, other: number): number {
  const [lower = 0, higher = 0] = [luminanceOf(one), luminanceOf(other)].sort((a, b) => a - b)
  return (higher + 0.05) / (lower + 0.05)
}
