import { atom, type PrimitiveAtom, useAtomValue } from 'jotai'
import { heroSnapshots } from '../../../protocol/host_channels.ts'
import { shrinkPicture } from '../../browser/overview/pictures/shrink_picture.ts'
import { callHost } from '../../platform/host_channels.ts'
import { store } from '../../platform/store.ts'
import { brightnessProvider } from '../../platform/theme_mode.ts'
import { onImageCacheCleared } from '../../settings/storage/storage_repository.ts'

/** What a page of the learning home looked like when it was last seen, in each theme. */

export function heroKeyOfNotebook(notebookId: string): string {
  return `learning-notebook:${notebookId}`
}

export function heroKeyOfLevel(notebookId: string, compilationId: string, unitId: string): string {
  return `learning-unit:${[notebookId, compilationId, unitId].map(encodeURIComponent).join(':')}`
}

interface SectionKey {
  readonly notebookId: string
  readonly sectionId: string
}

export function heroKeyOfSection({ notebookId, sectionId }: SectionKey): string {
  return heroKeyOfLevel(notebookId, 'section', sectionId)
}

type Picture = PrimitiveAtom<string | undefined>
const pictures = new Map<string, Picture>()
onImageCacheCleared(() => {
  for (const picture of pictures.values()) store.set(picture, undefined)
})

function pictureOf(key: string, isDark: boolean): Picture {
  return pictures.getOrInsertComputed(`${key} ${isDark}`, () => {
    const picture: Picture = atom<string | undefined>(undefined)
    picture.onMount = (show) => {
      if (store.get(picture) !== undefined) return
      void callHost(heroSnapshots.find, { key, isDark }).then((address) => address && show(address))
    }
    return picture
  })
}

const isDarkNow = () => store.get(brightnessProvider) === 'dark'

/** Where the picture can be read. None when the page has never been seen. */
export function useHeroPicture(key: string): string | undefined {
  const isDark = useAtomValue(brightnessProvider) === 'dark'
  return useAtomValue(pictureOf(key, isDark))
}

/**
 * At the size of the card that shows it. Half a page in flight is worse than the picture from before: then it answers
 * `false`.
 */
export async function keepHeroPicture(
  key: string,
  card: Size & { readonly from: number },
  isAtRest: () => boolean,
): Promise<boolean> {
  const isDark = isDarkNow()
  const whole = await callHost(heroSnapshots.take)
  if (!isAtRest() || isDark !== isDarkNow()) return false
  const [width, height] = [card.width, card.height].map((length) => Math.round(length * devicePixelRatio))
  const small = width && height && (await shrinkPicture(whole, { width, height, from: card.from }))
  if (!small) return true
  const picture = await pngOf(small)
  store.set(pictureOf(key, isDark), await callHost(heroSnapshots.keep, { key, isDark, picture }))
  return true
}

export interface Size {
  readonly width: number
  readonly height: number
}

async function pngOf(bitmap: ImageBitmap): Promise<Uint8Array> {
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height)
  canvas.getContext('bitmaprenderer')?.transferFromImageBitmap(bitmap)
  return new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer())
}

export function forgetHeroPictures(notebookId: string): Promise<void> {
  return callHost(heroSnapshots.forget, notebookId)
}
