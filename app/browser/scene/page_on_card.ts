import { gestureBlockers } from '../../design/overlays/gesture_blockers.ts'
import { store } from '../../platform/store.ts'
import { within } from '../../platform/time_limit.ts'
import type { VexlanWebViewController } from '../../webview/page_view.ts'
import { pageAreaProvider } from '../chrome/page_area.ts'
import { placeOfCard } from '../overview/overview_cards.ts'
import { cardPictures } from '../overview/pictures/card_pictures.ts'
import { takeCardPicture } from '../pages/pictures/tab_picture.ts'
import type { BrowserTabRuntime } from '../tabs/browser_tab.ts'
import { findTab } from '../tabs/open_tabs.ts'
import { isSceneAtRestProvider, pagesOnCardsProvider } from './scene_state.ts'
import { stage } from './stage.ts'

const restFrames = 3
const restMs = 100

/**
 * For heavy work, such as pictures: ends when nothing has moved for three frames and 100 ms. Whoever goes on longer asks
 * again before each piece.
 */
export function whenSceneRests(): Promise<void> {
  return new Promise((resolve) => {
    let frames = 0
    let sinceMs = performance.now()
    const count = () => {
      const nowMs = performance.now()
      if (!store.get(isSceneAtRestProvider) || store.get(gestureBlockers.blockedLayerProvider)) {
        frames = 0
        sinceMs = nowMs
      } else if (++frames >= restFrames && nowMs - sinceMs >= restMs) {
        resolve()
        return
      }
      requestAnimationFrame(count)
    }
    requestAnimationFrame(count)
  })
}

const inWork = new Set<string>()

/** Live pages on their cards give way to their pictures: taking one would make a flight stutter. */
export function replacePagesOnCards(): () => void {
  const replace = () => {
    for (const tabId of store.get(pagesOnCardsProvider)) {
      if (inWork.has(tabId)) continue
      inWork.add(tabId)
      void replacePage(tabId).finally(() => inWork.delete(tabId))
    }
  }
  return store.sub(pagesOnCardsProvider, replace)
}

async function replacePage(tabId: string): Promise<void> {
  const tab = findTab(tabId)
  if (tab) await untilComplete(tab)
  const isOnCard = () => store.get(pagesOnCardsProvider).includes(tabId)
  const width = () => store.get(pageAreaProvider).width
  let picturedWidth: number
  do {
    await whenSceneRests()
    if (!tab || !isOnCard()) return
    picturedWidth = width()
    if (tab.page) {
      await untilDrawn(tab.page)
      await takeCardPicture(tab, tab.page)
    }
    // In a window of another width it looks different.
  } while (width() !== picturedWidth)
  const card = placeOfCard(tabId)
  const pictureId = tab.state.picture?.id
  if (card && pictureId)
    await cardPictures.prepare({ tabId, pictureId, width: card.width, height: card.height })
  // The card draws it in the next frame.
  await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))
  if (isOnCard()) stage.releaseFromCard(tabId)
}

const longestDrawingMs = 1000
const nextFrame =
  'await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))'

/** A page that was hidden takes a while to be seen in its new size, and a frozen one needs to wake first. */
export async function untilDrawn(page: VexlanWebViewController): Promise<void> {
  await within<unknown>(longestDrawingMs, page.callAsyncJavaScript(nextFrame)).catch(() => {})
}

const longestLoadMs = 10_000

/** A page that is just coming is better seen than pictured. */
async function untilComplete(tab: BrowserTabRuntime): Promise<void> {
  const givesUpAt = performance.now() + longestLoadMs
  const isComing = () => tab.page && !tab.state.error && (tab.state.isLoading || !tab.state.isPainted)
  while (isComing() && performance.now() < givesUpAt) await new Promise((next) => setTimeout(next, 100))
}
