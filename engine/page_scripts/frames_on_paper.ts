import { BroughtFrame } from './frames_on_paper/brought_frame.ts'
import { pictures } from './frames_on_paper/pictures.ts'
import { readPng } from './frames_on_paper/read_png.ts'
import { type Screen, screenWithin, wholeScreen } from './frames_on_paper/screen.ts'
import { world } from './world.ts'

/** Paper shows more than a screen, but text is sharp enough so. */
const sharpDotsPerPixel = 2
/** The engine draws nothing on a larger canvas. */
const longestSide = 16_000

let taking: Generator<undefined, void, OffscreenCanvas> | undefined
let opened: BroughtFrame | undefined

interface Wanted {
  readonly element: HTMLElement
  /** Of this frame, where that isn't the whole page. */
  readonly screen?: Screen
}

/**
 * Put into a page that the person prints. What other processes draw doesn't come to paper by itself: pictures of such
 * frames, taken one after the other, lie in their places there.
 */
world.answer('beginFramePictures', () => pictures.clear())

/** For what such a frame of the same site holds. Answers what of it is in sight now. */
world.answer('openFrame', (value) => {
  const { element, screen = wholeScreen() } = value as Wanted
  opened = BroughtFrame.bring(element, screen.box)
  opened?.put()
  return opened && screenWithin(element, screen)
})

world.answer('closeFrame', () => {
  opened?.putBack()
  opened = undefined
})

/** Answers whether a part of the frame is in sight now, to be found in the next picture of the whole page. */
world.answer('takeFramePicture', (value) => {
  const { element, screen, picture } = value as Wanted & { readonly picture?: string }
  if (picture === undefined) {
    taking?.return()
    taking = takeParts(element, screen ?? wholeScreen())
    return taking.next().done === false
  }
  const pixels = readPng(Uint8Array.fromBase64(picture))
  const drawn = new OffscreenCanvas(pixels.width, pixels.height)
  drawn.getContext('2d', { willReadFrequently: true })?.putImageData(pixels, 0, 0)
  return taking?.next(drawn).done === false
})

world.answer('endFramePictures', () => {
  taking?.return()
  taking = undefined
})

world.answer(
  'untilDrawn',
  () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve))),
)

function* takeParts(frame: HTMLElement, screen: Screen): Generator<undefined, void, OffscreenCanvas> {
  const { width, height } = frame.getBoundingClientRect()
  const brought =
    width > 1 && height > 1
      ? BroughtFrame.bring(frame, screen.box, sharpDotsPerPixel / screen.dotsPerPixel)
      : undefined
  if (!brought) return
  const { scale } = brought
  const canvas = document.createElement('canvas')
  canvas.width = Math.min(width * scale * screen.dotsPerPixel, longestSide)
  canvas.height = Math.min(height * scale * screen.dotsPerPixel, longestSide)
  const context = canvas.getContext('2d') as CanvasRenderingContext2D
  context.scale(screen.dotsPerPixel, screen.dotsPerPixel)
  const inSight = screen.box
  try {
    for (let top = 0; top < height * scale; top += inSight.bottom - inSight.top)
      for (let left = 0; left < width * scale; left += inSight.right - inSight.left) {
        brought.put(left, top)
        if (!brought.partInSight) continue
        const picture = yield
        // What was skipped while out of sight may have another size.
        const { partInSight: part, box } = brought
        if (!part) continue
        const size = [part.right - part.left, part.bottom - part.top] as const
        const dots = picture.width / screen.pictureWidth
        const from = [screen.left + part.left - inSight.left, screen.top + part.top - inSight.top]
        const source = [...from, ...size].map((value) => value * dots)
        context.drawImage(
          picture,
          ...(source as [number, number, number, number]),
          part.left - box.left,
          part.top - box.top,
          ...size,
        )
        pictures.set(frame, canvas)
      }
  } finally {
    brought.putBack()
  }
}
