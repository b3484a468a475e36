import { showOperationFailedModal } from '../../design/overlays/action_errors.ts'
import { pair } from '../../l10n/l10n.ts'
import { fetchPageAsset, readFetchedIcon } from '../pages/page_identity/page_identity.ts'
import type { BrowserTabRuntime } from '../tabs/browser_tab.ts'

export async function copyPicture({ page }: BrowserTabRuntime, url: string): Promise<void> {
  // Promised at once: soon after the press, the keyboard is with the page, and the engine takes nothing from us.
  const item = new ClipboardItem({ 'image/png': loadAsPng(page, url) })
  await navigator.clipboard.write([item]).catch((error) =>
    showOperationFailedModal({
      message: pair('无法复制图片。', 'The image could not be copied.'),
      error,
    }),
  )
}

/** The one kind that every program takes. */
async function loadAsPng(page: BrowserTabRuntime['page'], url: string): Promise<Blob> {
  const asset = readFetchedIcon(await fetchPageAsset(page, url))
  if (!asset) throw new Error('the image could not be loaded')
  const source = URL.createObjectURL(
    new Blob([asset.bytes as Uint8Array<ArrayBuffer>], { type: asset.mimeType ?? '' }),
  )
  try {
    const image = new Image()
    image.src = source
    await image.decode()
    const canvas = new OffscreenCanvas(image.naturalWidth, image.naturalHeight)
    canvas.getContext('2d')?.drawImage(image, 0, 0)
    return await canvas.convertToBlob()
  } finally {
    URL.revokeObjectURL(source)
  }
}
