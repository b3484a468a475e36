import { atom } from 'jotai'
import type { EdgeColors } from '../../../../protocol/page_reports.ts'
import { schemeOf, textOn } from '../../../design/luminance.ts'
import { store } from '../../../platform/store.ts'
import { brightnessProvider } from '../../../platform/theme_mode.ts'
import { preferenceProvider, preferenceStore } from '../../../settings/preferences/preference_store.ts'
import {
  type StartPagePreference,
  type StartPageWallpaper,
  startPageWallpapers,
} from '../../../settings/preferences/start_page_preference.ts'
import { logWarning } from '../../../telemetry/app_logger.ts'
import { pageAreaProvider } from '../../chrome/page_area.ts'
import { type BackgroundColours, backgroundColours, blendOver, sampleSize } from './background_colours.ts'
import { ownPictureAddress } from './own_picture.ts'

export const wallpaperAddress = (wallpaper: StartPageWallpaper) => `/wallpapers/${wallpaper}.svg`

type BackgroundChoice = Pick<
  StartPagePreference,
  'backgroundEnabled' | 'wallpaper' | 'imagePath' | 'useCustomImage'
>

const shown = atom<HTMLImageElement | undefined>(undefined)
shown.onMount = () => {
  void showChosen()
  return store.sub(preferenceProvider('startPage'), () => void showChosen())
}

/** The picture behind every start page, once it can be drawn at once, and how to write on it. */
export const startPageBackgroundProvider = atom((get) => {
  const picture = get(shown)
  if (!picture || !get(preferenceProvider('startPage')).backgroundEnabled) return undefined
  const { width, height } = get(pageAreaProvider)
  const { overall, top, bottom } = coloursOf(picture, Math.round((width / Math.max(height, 1)) * 10) / 10)
  const scheme = schemeOf(overall)
  const isPhoto = !startPageWallpapers.some((name) => picture.src.endsWith(wallpaperAddress(name)))
  return { address: picture.src, isPhoto, scheme, text: textOn[scheme], top, bottom }
})

export const startPageEdgeColoursProvider = atom((get): EdgeColors => {
  const background = get(startPageBackgroundProvider)
  return background ? [background.top, background.bottom] : [null, null]
})

async function showChosen(): Promise<void> {
  const choice = preferenceStore.read('startPage')
  if (!choice.backgroundEnabled) return
  const picture = await loadBackground(choice)
  if (preferenceStore.read('startPage') === choice) store.set(shown, picture)
}

/** Resolves when the picture can be drawn; until then whoever changes the background keeps the old one. */
export async function prewarmStartPageWallpaper(
  choice: BackgroundChoice = preferenceStore.read('startPage'),
): Promise<void> {
  if (choice.backgroundEnabled) await loadBackground(choice)
}

let latest: { readonly key: string; readonly picture: Promise<HTMLImageElement | undefined> } | undefined

function loadBackground(choice: BackgroundChoice): Promise<HTMLImageElement | undefined> {
  const key = `${choice.useCustomImage && choice.imagePath} ${choice.wallpaper}`
  if (latest?.key !== key) latest = { key, picture: loadPicture(choice) }
  return latest.picture
}

/** A picture of the person's own that is gone or damaged leaves the place to the wallpaper. */
async function loadPicture({
  useCustomImage,
  imagePath,
  wallpaper,
}: BackgroundChoice): Promise<HTMLImageElement | undefined> {
  const own = useCustomImage && imagePath !== undefined ? await ownPictureAddress(imagePath) : undefined
  for (const address of [own, wallpaperAddress(wallpaper)]) {
    if (address === undefined) continue
    const picture = new Image()
    picture.src = address
    try {
      await picture.decode()
      return picture
    } catch (error) {
      logWarning('start_page_wallpaper_prewarm_failed', { scope: 'StartPage', error })
    }
  }
  return undefined
}

const knownColours = new WeakMap<HTMLImageElement, Map<number, BackgroundColours>>()

/** Of the part that is seen when the picture fills a page of these proportions. */
function coloursOf(picture: HTMLImageElement, widthByHeight: number): BackgroundColours {
  const ofPicture = knownColours.get(picture) ?? new Map<number, BackgroundColours>()
  knownColours.set(picture, ofPicture)
  const colours = ofPicture.get(widthByHeight) ?? sampleColours(picture, widthByHeight)
  ofPicture.set(widthByHeight, colours)
  return colours
}

function sampleColours(picture: HTMLImageElement, widthByHeight: number): BackgroundColours {
  const { naturalWidth, naturalHeight } = picture
  const width = Math.min(naturalWidth, naturalHeight * widthByHeight)
  const height = Math.min(naturalHeight, naturalWidth / widthByHeight)
  const place = [(naturalWidth - width) / 2, (naturalHeight - height) / 2, width, height] as const
  const small = new OffscreenCanvas(sampleSize, sampleSize).getContext('2d', { willReadFrequently: true })
  if (!small) throw new Error('a canvas has no context')
  small.imageSmoothingQuality = 'high'
  small.drawImage(picture, ...place, 0, 0, sampleSize, sampleSize)
  const { overall, top, bottom } = backgroundColours(small.getImageData(0, 0, sampleSize, sampleSize).data)
  const ground = pageGround()
  return {
    overall: blendOver(overall, ground),
    top: blendOver(top, ground),
    bottom: blendOver(bottom, ground),
  }
}

/** The page's own colour, which a transparent picture lets through. */
function pageGround(): number {
  return store.get(brightnessProvider) === 'dark' ? 0xff1a1a1c : 0xfff0f0f6
}
