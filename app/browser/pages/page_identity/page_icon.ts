import type { WebViewNews } from '../../../webview/web_view_events.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { addTabPageService } from '../../tabs/page_services.ts'
import { type FetchedAsset, fetchPageAsset, readFetchedIcon } from './page_identity.ts'

/** Sharp in a list of tabs on every screen. */
const sizePx = 64
/** A file of a few kilobytes can hold a picture that fills the memory. */
const maxPixels = 4096 * 4096

/** The tab carries the icon of its page. A page tells of a new one whenever it changes it. */
function followPageIcon(tab: BrowserTabRuntime): Partial<WebViewNews> {
  let wantedUrl: string | undefined
  return {
    onPageCommitVisible: () => {
      wantedUrl = undefined
    },
    onFaviconChanged: async (view, { url }) => {
      if (!url) return
      wantedUrl = url
      const icon = readFetchedIcon(await fetchPageAsset(view, url))
      const favicon = icon && (await toPng(icon).catch(() => undefined))
      if (!favicon || wantedUrl !== url || tab.page !== view) return
      tab.update({ favicon, faviconRevision: tab.state.faviconRevision + 1 })
    },
  }
}
addTabPageService(followPageIcon)

/** Sites send pictures of any kind and size. Drawn once, none of it goes further. */
async function toPng({ bytes, mimeType = '' }: FetchedAsset): Promise<Uint8Array | undefined> {
  const image = new Image(sizePx, sizePx)
  image.src = URL.createObjectURL(new Blob([bytes as Uint8Array<ArrayBuffer>], { type: mimeType }))
  try {
    await new Promise((resolve, reject) => {
      image.onload = resolve
      image.onerror = reject
    })
    if (image.naturalWidth * image.naturalHeight > maxPixels) return undefined
    await image.decode()
    const canvas = new OffscreenCanvas(sizePx, sizePx)
    canvas.getContext('2d')?.drawImage(image, 0, 0, sizePx, sizePx)
    return new Uint8Array(await (await canvas.convertToBlob({ type: 'image/png' })).arrayBuffer())
  } finally {
    URL.revokeObjectURL(image.src)
  }
}
