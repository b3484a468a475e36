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
