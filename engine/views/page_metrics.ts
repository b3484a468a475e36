import type { Protocol } from 'puppeteer-core'
import type { VexlanWebViewSettings } from '../../protocol/web_view/web_view.ts'

/** Of the page's place, in the window's pixels; zero until it is known. */
export interface PageSize {
  readonly width: number
  readonly height: number
  /** Its element has no size yet: the page has come behind others, and is laid out as it will be seen. */
  readonly isToCome?: boolean
}

/** What sites for large screens take for granted. */
const desktopWidth = 980

/** Of what the page takes for a pixel, in the window's pixels. */
export function pageScale(settings: VexlanWebViewSettings, size: PageSize): number {
  const scale = drawingScale(settings, size)
  return settings.preferredContentMode === 'MOBILE' ? scale : scale * (settings.pageZoom ?? 1)
}

/**
 * How much larger or smaller the window draws the page. Where the engine does that itself, clicks miss the frames of
 * other sites.
 */
export function drawingScale(
  { preferredContentMode, useWideViewPort, pageZoom = 1 }: VexlanWebViewSettings,
  { width }: PageSize,
): number {
  // The engine enlarges pages by itself, but not those for phones.
  if (preferredContentMode === 'MOBILE') return pageZoom
  // A desktop site gets the width that it was made for, and is drawn smaller where there is less.
  const isWide = preferredContentMode === 'DESKTOP' && useWideViewPort && width > 0
  return isWide ? Math.min(1, width / desktopWidth) : 1
}

/** How a page is laid out where that differs from an ordinary page of its element's size. */
export function pageMetrics(
  settings: VexlanWebViewSettings,
  size: PageSize,
): Protocol.Emulation.SetDeviceMetricsOverrideRequest | undefined {
  const mobile = settings.preferredContentMode === 'MOBILE'
  const scale = drawingScale(settings, size)
  const { width, height, isToCome = false } = size
  const hasOwnSize = scale === 1 && !isToCome
  if (!mobile && hasOwnSize) return undefined
  return {
    mobile,
    // The element has this width too. But at times the engine takes that in which the page before was laid out, and shows a
    // phone's new one several times too large.
    width: hasOwnSize && !mobile ? 0 : Math.round(width / scale),
    height: hasOwnSize ? 0 : Math.round(height / scale),
    deviceScaleFactor: 0,
    ...(mobile && width > 0 && { screenWidth: width, screenHeight: height }),
  }
}
