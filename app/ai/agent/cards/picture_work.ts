import { keepTabPicture } from '../../../browser/pages/pictures/tab_picture.ts'
import { whenSceneRests } from '../../../browser/scene/page_on_card.ts'
import { isOverviewSeenProvider } from '../../../browser/scene/stage.ts'
import { findTab } from '../../../browser/tabs/open_tabs.ts'
import { store } from '../../../platform/store.ts'

const due = new Set<string>()
let isUnderWay = false

/**
 * Whoever looks at the cards sees how far an assistant has come: its pages have never been in front. Wanted after each of
 * its steps. The answer ends it.
 */
export function pictureWork(tabId: string): () => void {
  const take = () => {
    if (!store.get(isOverviewSeenProvider)) return
    due.add(tabId)
    if (!isUnderWay) void takePictures()
  }
  take()
  // No card renders for it: all of them are there when the overview opens.
  return store.sub(isOverviewSeenProvider, take)
}

/** One by one, and never while something moves. */
async function takePictures(): Promise<void> {
  isUnderWay = true
  try {
    for (const tabId of due) {
      await whenSceneRests()
      due.delete(tabId)
      const tab = findTab(tabId)
      if (tab?.page && !tab.isPageShown && store.get(isOverviewSeenProvider))
        await keepTabPicture(tab, tab.page)
    }
  } finally {
    isUnderWay = false
  }
}
