import { agentPageCommands } from '../../../../protocol/agent_page_words.ts'
import { pageViewCommands } from '../../../../protocol/page_views.ts'
import { findPageInTheWayWith } from '../../../browser/pages/prompts/page_in_the_way.ts'
import { allOpenTabs } from '../../../browser/tabs/open_tabs.ts'
import { displayText } from '../../../browser/tabs/tab_state.ts'

const confirmingMs = 500

/**
 * A page that computes on and on under an assistant holds up the person's own of its site. They are told of it and decide:
 * the engine ends whatever runs in the process at that moment, which without them could be a script that they need.
 */
export function tellOfHangingPages(): void {
  findPageInTheWayWith(async (heldUp) => {
    const others = allOpenTabs().filter(({ page }) => page !== undefined && page !== heldUp)
    const computing = await Promise.all(
      others.map(({ page }) => page?.callEngine(agentPageCommands.isComputing, {}, false)),
    )
    const tab = others[computing.indexOf(true)]
    const page = tab?.page
    if (!page) return undefined
    const ending = { patienceMs: confirmingMs, sparesOthers: false }
    return {
      title: displayText(tab.state),
      endScript: () => page.callEngine(pageViewCommands.endBusyScript, ending, undefined),
    }
  })
}
