import { findTabPicture } from '../../pages/pictures/tab_picture.ts'
import { findTab } from '../../tabs/open_tabs.ts'
import { shrinkPicture } from './shrink_picture.ts'

interface WantedPicture {
  readonly tabId: string
  /** Another one for every new picture of the tab. */
  readonly pictureId: string
  readonly width: number
  readonly height: number
}

/** As many as two screens full of cards: those that scroll out of sight and back need no work. */
const keptCount = 48

/** The small pictures on the cards. The window holds no others. */
class CardPictures {
  /** The one used last comes last. */
  readonly #canvases = new Map<
    string,
    { readonly key: string; readonly canvas: Promise<HTMLCanvasElement | undefined> }
  >()

  /** Puts the picture into the frame as soon as it is there, in place of an earlier one. The answer takes it out. */
  show(frame: HTMLElement, wanted: WantedPicture): () => void {
    let isWanted = true
    void this.#get(wanted).then((canvas) => {
      if (isWanted && canvas) frame.replaceChildren(canvas)
    })
    return () => {
      isWanted = false
    }
  }

  /** Makes the pictures of cards that will come into sight. */
  prepare(wanted: WantedPicture): Promise<unknown> {
    return this.#get(wanted)
  }

  #get(wanted: WantedPicture): Promise<HTMLCanvasElement | undefined> {
    const { tabId, pictureId, width, height } = wanted
    const key = [pictureId, width, height, devicePixelRatio].join()
    const known = this.#canvases.get(tabId)
    const canvas = known?.key === key ? known.canvas : makeCanvas(wanted)
    this.#canvases.delete(tabId)
    this.#canvases.set(tabId, { key, canvas })
    const [oldest] = this.#canvases.keys()
    if (this.#canvases.size > keptCount && oldest !== undefined) this.#canvases.delete(oldest)
    return canvas
  }
}

async function makeCanvas({ tabId, width, height }: WantedPicture): Promise<HTMLCanvasElement | undefined> {
  const tab = findTab(tabId)
  const address = tab && (await findTabPicture(tab))
  const size = {
    width: Math.max(Math.ceil(width * devicePixelRatio), 1),
    height: Math.max(Math.ceil(height * devicePixelRatio), 1),
  }
  const picture = address && (await shrinkPicture(address, size))
  if (!picture) return undefined
  const canvas = Object.assign(document.createElement('canvas'), size)
  canvas.getContext('bitmaprenderer')?.transferFromImageBitmap(picture)
  return canvas
}

export const cardPictures = new CardPictures()
