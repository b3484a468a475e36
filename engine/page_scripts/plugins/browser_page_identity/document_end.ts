import { installedHost } from '../../plugin_host/installed_host.ts'
import { world } from '../../world.ts'
import { takeSnapshot } from './snapshot.ts'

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

requestIdleCallback(async () => host?.emit(id, 'pageIdentitySnapshot', await takeSnapshot()), {
  timeout: 1000,
})
