import { storeBeforeClosing } from '../platform/late_storage.ts'
import type { PageElement } from './page_layer.ts'

const dayMs = 24 * 60 * 60 * 1000

/**
 * The engine writes cookies down every half a minute, and when it ends often not once more: who has just signed in
 * somewhere would be signed out. It does so at once whenever it clears some, also if there are none from tomorrow on.
 */
export async function storeCookies(page: PageElement): Promise<void> {
  try {
    await page.clearData({ since: Date.now() + dayMs }, { cookies: true })
  } catch {
    // It has no page yet, or no more.
  }
}

storeBeforeClosing(() =>
  Promise.all(Array.from(document.querySelectorAll<PageElement>('controlledframe'), storeCookies)),
)
