import type { Protocol } from 'puppeteer-core'
import type { VexlanWebViewSettings } from '../../protocol/web_view/web_view.ts'

/** Of the page's element, in the window's pixels; zero until it is known. */
export interface PageSize {
  readonly width: number
  readonly height: number
}

/** What sites for large screens take for granted. */
const desktopWidth = 980

/** Of what the page takes for a pixel, in the window's pixels. */
export function pageScale(settings: VexlanWebViewSettings, size: PageSize): number {
  const scale = pageMetrics(settings, size)?.scale ?? 1
  return settings.preferredContentMode === 'MOBILE' ? scale : scale * (settings.pageZoom ?? 1)
}

/** How a page is laid out where that differs from an ordinary page of its element's size. */
export function pageMetrics(
  { preferredContentMode, useWideViewPort, pageZoom = 1 }: VexlanWebViewSettings,
  { width, height }: PageSize,
): Protocol.Emulation.SetDeviceMetricsOverrideRequest | undefined {
  const mobile = preferredContentMode === 'MOBILE'
  const isWide = preferredContentMode === 'DESKTOP' && useWideViewPort && width > 0
  // Pages are enlarged by the engine itself, but not those for phones. A desktop site gets the width that it was made for, and is drawn smaller where there is less.
  const scale = (mobile ? pageZoom : 1) * (isWide ? Math.min(1, width / desktopWidth) : 1)
  if (!mobile && scale === 1) return undefined
  return {
    mobile,
    width: scale === 1 ? 0 : Math.round(width / scale),
    height: scale === 1 ? 0 : Math.round(height / scale),
    deviceScaleFactor: 0,
    ...(scale !== 1 && { scale }),
    ...(mobile && width > 0 && { screenWidth: width, screenHeight: height }),
  }
}
