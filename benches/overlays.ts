import { type Bench, inBrowser, memoryKept, repeat, serveHtml } from './bench.ts'

const overlayWindow = 'tests/overlay_window.tsx'

export const overlayBenches: Bench[] = [
  {
    name: 'first frame of a sheet over a live page',
    unit: 'ms',
    aim: 'under 50',
    run: () => overLivePage((sheet) => sheet.firstFrameMs),
  },
  {
    name: 'frames while a sheet moves over a live page',
    unit: 'a second',
    aim: '60',
    run: () => overLivePage((sheet) => sheet.framesPerSecond),
  },
  {
    name: 'memory kept by 200 sheets',
    unit: 'KB',
    aim: 'about 0',
    run: () =>
      inBrowser(async (browser) => {
        // Until then the engine still learns the code, and keeps what it has learned.
        await browser.window.evaluate('testOverlays.openAndCloseSheets(800)')
        return memoryKept(browser, 'testOverlays.openAndCloseSheets(200)')
      }, overlayWindow),
  },
]

/** From `tests/overlay_window.tsx`. */
interface SheetFigures {
  readonly firstFrameMs: number
  readonly framesPerSecond: number
}

/** Sheets that open over a page whose every frame is new. */
async function overLivePage(figure: (sheet: SheetFigures) => number): Promise<number[]> {
  const html = `<h1 style="animation: 1s infinite alternate move">Live</h1>
    <style>@keyframes move { to { translate: 600px 600px } }</style>`
  const { url, close } = await serveHtml(html)
  const figures = await inBrowser(async ({ window, chromium }) => {
    await window.evaluate(`void testPages.open().view.loadUrl({ url: '${url}' })`)
    await chromium.waitForTarget((target) => target.url() === url)
    return repeat(7, async () =>
      figure((await window.evaluate('testOverlays.sheetFigures()')) as SheetFigures),
    )
  }, overlayWindow)
  close()
  return figures
}
