import { agentPageCommands } from '../../../../protocol/agent_page_words.ts'
import type { AgentPagePicture, AgentPagePictureWish } from '../../../../protocol/agent_pages.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import { otherPagesIn, pageToRead } from './look_at_page.ts'

/** Models make larger ones smaller by themselves, and then their points lie elsewhere. */
const longestSide = 1400
const mediaType = 'image/jpeg'

const scales = new WeakMap<VexlanWebViewController, number>()

/** Of a point in the latest picture of the page, where it lies in the page. */
export function pointInPage(
  page: VexlanWebViewController,
  { x, y }: { readonly x: number; readonly y: number },
): { readonly x: number; readonly y: number } {
  const scale = scales.get(page) ?? 1
  return { x: x / scale, y: y / scale }
}

/** What is in sight, for pages that are drawings. */
export async function pictureOfAgentPage({ tabId }: AgentPagePictureWish): Promise<AgentPagePicture> {
  const { url, page } = await pageToRead(tabId)
  if (await page.callEngine(agentPageCommands.showsSecrets, {}, true))
    throw new Error('the page shows a card or a code of the person: there can be no picture of it now')
  const look = await page.callEngine(agentPageCommands.look, {}, undefined)
  if (!look || look.frames.some(({ isClosed }) => isClosed))
    throw new Error('a part of the page is for the person alone: there can be no picture of it')
  const taken = await page.takePicture()
  const size = (await page.evaluateJavascript('[innerWidth, innerHeight]')) as
    | readonly [number, number]
    | null
  if (!taken || !size) throw new Error('the page gives no picture now')
  const [pageWidth, pageHeight] = size
  const scale = Math.min(1, longestSide / Math.max(pageWidth, pageHeight))
  const [width, height] = [Math.round(pageWidth * scale), Math.round(pageHeight * scale)]
  const canvas = new OffscreenCanvas(width, height)
  const drawn = await createImageBitmap(await (await fetch(taken)).blob())
  canvas.getContext('2d')?.drawImage(drawn, 0, 0, width, height)
  const picture = await canvas.convertToBlob({ type: mediaType, quality: 0.8 })
  scales.set(page, scale)
  const otherPages = otherPagesIn(look.frames, url)
  return { url, otherPages, mediaType, base64: (await picture.bytes()).toBase64(), width, height }
}
