import { showGlassSheet } from '../../design/overlays/GlassPopupSheet.tsx'
import { dismissGlassModal } from '../../design/overlays/overlay_stack.ts'
import { store } from '../../platform/store.ts'
import { activeTabIdProvider } from '../workspace/workspace.ts'

/** About the page in front: it goes when another tab comes there, as with a link from another program. */
export async function showPageSheet(describe: Parameters<typeof showGlassSheet>[0]): Promise<void> {
  const id = {}
  const tabId = store.get(activeTabIdProvider)
  const stop = store.sub(activeTabIdProvider, () => {
    if (store.get(activeTabIdProvider) !== tabId) dismissGlassModal(id)
  })
  try {
    await showGlassSheet(describe, { id })
  } finally {
    stop()
  }
}
