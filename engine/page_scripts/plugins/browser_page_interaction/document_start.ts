import { isPageAddress } from '../../../../protocol/page_address.ts'
import { listenToPerson } from '../../listen.ts'
import { installedHost } from '../../plugin_host/installed_host.ts'
import { world } from '../../world.ts'

const id = 'browser_page_interaction'
const host = installedHost()

host?.register({
  id,
  commands: {
    /** Every frame reports its own edits, so the window knows more than this document. */
    hasPendingFormEdits: () => world.ask('hasPendingFormEdits'),
  },
})

listenToPerson({
  // A page may open another program a moment after the click, when the engine no longer sees a person's hand in it.
  click(event) {
    const link = event.composedPath().find((target) => target instanceof HTMLAnchorElement)
    if (!link?.href || isPageAddress(link.href)) return
    host?.emit(id, 'trustedActivation', { isTopLevel: true, targetUri: link.href })
  },
})
