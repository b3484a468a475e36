let context: OffscreenCanvasRenderingContext2D | null | undefined

/** Computed colours come in many notations; one drawn pixel reads them all. */
export function parseColor(
  color: string,
): readonly [red: number, green: number, blue: number, alpha: number] {
  context ??= new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })
  if (!context) return [0, 0, 0, 0]
  context.clearRect(0, 0, 1, 1)
  context.fillStyle = color
  context.fillRect(0, 0, 1, 1)
  const [red = 0, green = 0, blue = 0, alpha = 0] = context.getImageData(0, 0, 1, 1).data
  return [red, green, blue, alpha / 255]
}
