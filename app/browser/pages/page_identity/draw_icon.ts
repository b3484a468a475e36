import type { IconColorScheme } from '../../../../protocol/site_identity.ts'
import type { FetchedAsset } from './page_identity.ts'

/** Sharp in a list of tabs on every screen, and a fraction of a tile's picture. */
const smallPixels = 64
/** A file of a few kilobytes can hold a picture that fills the memory. */
const maxPixels = 4096 * 4096

export interface DrawnIcon {
  /** A PNG. */
  readonly bytes: Uint8Array
  readonly colorScheme: IconColorScheme
}

interface IconFile extends FetchedAsset {
  readonly colorScheme: IconColorScheme
  /** A mask has a shape and no colours. */
  readonly maskColor?: string | undefined
}

/** Sites send pictures of any kind and size. Drawn once, none of it goes further. Nothing for what is no picture. */
export async function drawIcon(file: IconFile, iconPixels: number): Promise<readonly DrawnIcon[]> {
  const isVector = /svg/i.test(file.mimeType ?? '') || file.bytes[0] === 0x3c
  const text = isVector ? new TextDecoder().decode(file.bytes) : ''
  if (file.colorScheme !== 'any' || !text.includes('prefers-color-scheme'))
    return drawAll(file, iconPixels, isVector)
  const variants = (['light', 'dark'] as const).map((colorScheme) => {
    const bytes = new TextEncoder().encode(inScheme(text, colorScheme))
    return drawAll({ ...file, bytes, colorScheme }, iconPixels, isVector)
  })
  return (await Promise.all(variants)).flat()
}

/** An image of its own follows the system's theme, and not ours. */
function inScheme(svg: string, scheme: 'light' | 'dark'): string {
  return svg.replace(/prefers-color-scheme\s*:\s*(light|dark)/gi, (_, asked: string) =>
    asked.toLowerCase() === scheme ? 'min-width:0' : 'max-width:0',
  )
}

async function drawAll(file: IconFile, iconPixels: number, isVector: boolean): Promise<readonly DrawnIcon[]> {
  const image = new Image(iconPixels, iconPixels)
  const type = isVector ? 'image/svg+xml' : (file.mimeType ?? '')
  image.src = URL.createObjectURL(new Blob([file.bytes as Uint8Array<ArrayBuffer>], { type }))
  try {
    await new Promise((resolve, reject) => {
      image.onload = resolve
      image.onerror = reject
    })
    const { naturalWidth, naturalHeight } = image
    if (naturalWidth * naturalHeight > maxPixels) return []
    await image.decode()
    const full = isVector ? iconPixels : Math.min(Math.max(naturalWidth, naturalHeight, 1), iconPixels)
    const sizes = full > smallPixels ? [smallPixels, full] : [full]
    return (await Promise.all(sizes.map((pixels) => drawFor(image, pixels, file)))).flat()
  } catch {
    return []
  } finally {
    URL.revokeObjectURL(image.src)
  }
}

async function drawFor(
  image: HTMLImageElement,
  pixels: number,
  { colorScheme, maskColor }: IconFile,
): Promise<readonly DrawnIcon[]> {
  const picture = draw(image, pixels)
  if (maskColor !== undefined) {
    picture.globalCompositeOperation = 'source-in'
    picture.fillStyle = maskColor
    picture.fillRect(0, 0, pixels, pixels)
  }
  const drawn = [{ bytes: await toPng(picture), colorScheme }]
  const lostOn = colorScheme === 'any' ? themeThatHides(picture) : undefined
  if (!lostOn) return drawn
  const onPlate = draw(picture.canvas, pixels, lostOn === 'dark' ? '#fff' : '#35353d')
  return [...drawn, { bytes: await toPng(onPlate), colorScheme: lostOn }]
}

function draw(image: HTMLImageElement | OffscreenCanvas, pixels: number, plate?: string) {
  const picture = new OffscreenCanvas(pixels, pixels).getContext('2d')
  if (!picture) throw new Error('a canvas has no context')
  picture.imageSmoothingQuality = 'high'
  if (plate) {
    picture.fillStyle = plate
    picture.fillRect(0, 0, pixels, pixels)
  }
  const [width, height] =
    image instanceof HTMLImageElement
      ? [image.naturalWidth || pixels, image.naturalHeight || pixels]
      : [image.width, image.height]
  const scale = ((plate ? 0.76 : 1) * pixels) / Math.max(width, height)
  const [drawnWidth, drawnHeight] = [width * scale, height * scale]
  picture.drawImage(image, (pixels - drawnWidth) / 2, (pixels - drawnHeight) / 2, drawnWidth, drawnHeight)
  return picture
}

async function toPng({ canvas }: OffscreenCanvasRenderingContext2D): Promise<Uint8Array> {
  return new Uint8Array(await (await canvas.convertToBlob({ type: 'image/png' })).arrayBuffer())
}

/** A black sign without a ground can't be seen in the dark, nor a white one in the light. */
function themeThatHides(picture: OffscreenCanvasRenderingContext2D): 'light' | 'dark' | undefined {
  const { width, height } = picture.canvas
  const { data } = picture.getImageData(0, 0, width, height)
  let seen = 0
  let light = 0
  for (let at = 0; at < data.length; at += 4) {
    if ((data[at + 3] ?? 0) < 128) continue
    const [red = 0, green = 0, blue = 0] = data.subarray(at, at + 3)
    light += 0.299 * red + 0.587 * green + 0.114 * blue
    seen++
  }
  if (seen === 0 || seen > 0.85 * width * height) return undefined
  if (light / seen < 50) return 'dark'
  return light / seen > 240 ? 'light' : undefined
}
