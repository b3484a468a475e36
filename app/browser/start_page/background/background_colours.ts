/** Average colours of a picture as 32-bit ARGB. */
export interface BackgroundColours {
  readonly overall: number
  readonly top: number
  readonly bottom: number
}

/** As many pixels wide and high is the small copy that the averages are taken from. */
export const sampleSize = 16

/** The pixels of the small copy, four bytes each, red first. */
export function backgroundColours(pixels: Uint8ClampedArray): BackgroundColours {
  const all = sampleSize ** 2
  const twoRows = 2 * sampleSize
  return {
    overall: averageColour(pixels, 0, all),
    top: averageColour(pixels, 0, twoRows),
    bottom: averageColour(pixels, all - twoRows, all),
  }
}

/** Transparent pixels count for less. */
export function averageColour(pixels: Uint8ClampedArray, from: number, to: number): number {
  const sums = [0, 0, 0]
  let alphas = 0
  for (let at = from * 4; at < to * 4; at += 4) {
    const alpha = pixels[at + 3] ?? 0
    alphas += alpha
    for (const channel of sums.keys())
      sums[channel] = (sums[channel] ?? 0) + (pixels[at + channel] ?? 0) * alpha
  }
  if (alphas === 0) return 0
  const [red = 0, green = 0, blue = 0] = sums.map((sum) => Math.trunc(sum / alphas))
  return ((Math.trunc(alphas / (to - from)) << 24) | (red << 16) | (green << 8) | blue) >>> 0
}

/** What the colour looks like on an opaque one. */
export function blendOver(colour: number, base: number): number {
  const alpha = (colour >>> 24) / 255
  const channel = (shift: number) => {
    const [above, below] = [(colour >>> shift) & 0xff, (base >>> shift) & 0xff]
    return Math.round(above * alpha + below * (1 - alpha)) << shift
  }
  return (0xff000000 | channel(16) | channel(8) | channel(0)) >>> 0
}
