import { fillFromTop } from '../../../webview/fill_from_top.ts'

/**
 * Makes the small pictures of cards out of whole ones, away from the window's own thread: reading one takes longer than a
 * frame lasts.
 */
export interface PictureOrder {
  readonly number: number
  readonly address: string
  /** In the screen's own pixels. */
  readonly width: number
  readonly height: number
  /** Where the picture begins, as a share of the page's width. */
  readonly from?: number | undefined
}

/** Without a picture when there is none. */
export interface FinishedPicture {
  readonly number: number
  readonly picture?: ImageBitmap
}

interface WorkerScope {
  onmessage: ((event: MessageEvent<PictureOrder>) => void) | null
  postMessage(message: FinishedPicture, transferred: Transferable[]): void
}
const scope = globalThis as unknown as WorkerScope

scope.onmessage = async ({ data: { number, ...order } }) => {
  const picture = await draw(order).catch(() => undefined)
  if (picture) scope.postMessage({ number, picture }, [picture])
  else scope.postMessage({ number }, [])
}

async function draw({
  address,
  width,
  height,
  from = 0,
}: Omit<PictureOrder, 'number'>): Promise<ImageBitmap> {
  const page = await createImageBitmap(await (await fetch(address)).blob())
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d', { alpha: false })
  if (!context) throw new Error('there is no canvas to draw on')
  context.imageSmoothingQuality = 'medium'
  const scale = fillFromTop(page, { width, height })
  const fullWidth = page.width * scale
  // Sites have their name on the left.
  context.drawImage(page, -Math.min(from * fullWidth, fullWidth - width), 0, fullWidth, page.height * scale)
  page.close()
  return canvas.transferToImageBitmap()
}
