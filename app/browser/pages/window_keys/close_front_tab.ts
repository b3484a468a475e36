import { store } from '../../../platform/store.ts'
import { activeTabIdProvider, closeTab } from '../../workspace/workspace.ts'

/** Whoever presses again after so long without an answer still means the same tab. */
const patienceMs = 1000

let presses = 0
let isClosing = false

/** Each press closes a tab of its own, however fast they come: the one in front once the earlier ones have gone. */
export async function closeFrontTab(): Promise<void> {
  presses++
  if (isClosing) return
  isClosing = true
  try {
    while (presses > 0) {
      presses--
      const tabId = store.get(activeTabIdProvider)
      if (tabId === undefined || !(await closesSoon(tabId))) return
    }
  } finally {
    presses = 0
    isClosing = false
  }
}

/** False for a page that hangs, or that the person has been asked about. */
async function closesSoon(tabId: string): Promise<boolean> {
  const askedAtMs = performance.now()
  let isSoon = false
  const closed = await closeTab(tabId, async () => {
    isSoon = performance.now() - askedAtMs < patienceMs
  })
  return isSoon && closed.outcome === 'success'
}
