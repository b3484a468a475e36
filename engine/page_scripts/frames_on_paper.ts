import { viewportBox } from './find_in_page/box.ts'
import { BroughtFrame } from './frames_on_paper/brought_frame.ts'
import { pictures } from './frames_on_paper/pictures.ts'
import { world } from './world.ts'

/** The engine draws nothing on a larger canvas. */
const longestSide = 16_000

let taking: Generator<undefined, void, ImageBitmap> | undefined

/**
 * Put into a page that the person prints. What other processes draw doesn't come to paper by itself: pictures of such
 * frames, taken one after the other, lie in their places there.
 */
world.answer('beginFramePictures', () => pictures.clear())

/** Answers whether a part of the frame is in sight now, to be found in the next picture of the whole page. */
world.answer('takeFramePicture', async (value) => {
  const { element, picture } = value as { readonly element: HTMLElement; readonly picture?: string }
  if (picture === undefined) {
    taking?.return()
    taking = takeParts(element)
    return taking.next().done === false
  }
  const drawn = await createImageBitmap(new Blob([Uint8Array.fromBase64(picture)]))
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

function* takeParts(frame: HTMLElement): Generator<undefined, void, ImageBitmap> {
  const { width, height } = frame.getBoundingClientRect()
  const brought = width > 1 && height > 1 ? BroughtFrame.bring(frame) : undefined
  if (!brought) return
  const { scale } = brought
  const canvas = document.createElement('canvas')
  canvas.width = Math.min(width * scale * devicePixelRatio, longestSide)
  canvas.height = Math.min(height * scale * devicePixelRatio, longestSide)
  const context = canvas.getContext('2d') as CanvasRenderingContext2D
  context.scale(devicePixelRatio, devicePixelRatio)
  const screen = viewportBox()
  try {
    for (let top = 0; top < height * scale; top += screen.bottom - screen.top)
      for (let left = 0; left < width * scale; left += screen.right - screen.left) {
        brought.put(screen.left - left, screen.top - top)
        if (!brought.partInSight) continue
        const picture = yield
        // What was skipped while out of sight may have another size.
        const { partInSight: part, box } = brought
        if (!part) continue
        const size = [part.right - part.left, part.bottom - part.top] as const
        const dots = (picture.width / innerWidth) * (visualViewport as VisualViewport).scale
        const source = [part.left - screen.left, part.top - screen.top, ...size].map((value) => value * dots)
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
