import { installedHost } from '../../plugin_host/installed_host.ts'
import { world } from '../../world.ts'
import { describePage, takeSnapshot } from './snapshot.ts'

const id = 'browser_page_identity'
const host = installedHost()

host?.register({
  id,
  commands: {
    getSnapshot: takeSnapshot,
    // The engine loads it in the page's name: an image may be shown, yet not read, by the page's own scripts.
    fetchAsset: ({ url }: { url: string }) => world.ask('fetchAsset', { url }),
  },
})

// Without what costs a request: whoever wants that too asks for a snapshot.
requestIdleCallback(() => host?.emit(id, 'pageIdentitySnapshot', describePage()), { timeout: 1000 })
