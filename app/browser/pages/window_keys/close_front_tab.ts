import { store } from '../../../platform/store.ts'
import { activeTabIdProvider, activeWindowProvider, closeTab } from '../../workspace/workspace.ts'

/** Whoever presses again after so long, and still sees the tab, means the same one. */
const patienceMs = 1000

let presses = 0
let pressedAtMs = 0
let isClosing = false

/**
 * Each press closes a tab of its own, however fast they come and however slow the pages are: the one in front once the
 * earlier ones have gone.
 */
export async function closeFrontTab(): Promise<void> {
  const now = performance.now()
  const isImpatient = isClosing && now - pressedAtMs > patienceMs
  pressedAtMs = now
  if (!isImpatient) presses++
  if (isClosing) return
  isClosing = true
  const windowId = store.get(activeWindowProvider)?.id
  try {
    // Whoever clears a private window doesn't mean the ordinary tab to which the last press has led them back.
    while (presses > 0 && store.get(activeWindowProvider)?.id === windowId) {
      presses--
      const tabId = store.get(activeTabIdProvider)
      // Where the person is asked about a page, the other presses meant that one too.
      if (tabId === undefined || (await closeTab(tabId)).outcome !== 'success') return
    }
  } finally {
    presses = 0
    isClosing = false
  }
}
