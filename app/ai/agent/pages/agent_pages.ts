/** How assistants see pages and work in them. */
import { agentPageTools } from '../../../../protocol/agent_pages.ts'
import { addWindowTool } from '../../tools/window_tools.ts'
import './attended_pages.ts'
import { followClaimedTabs } from './attended_tab.ts'
import { tellOfHangingPages } from './hanging_page.ts'

followClaimedTabs()
tellOfHangingPages()
// Loaded when an assistant wants them first.
addWindowTool(agentPageTools.view, async (wish) => (await import('./look_at_page.ts')).viewAgentPage(wish))
addWindowTool(agentPageTools.act, async (wish, signal) =>
  (await import('./act_on_page.ts')).actOnAgentPage(wish, signal),
)
addWindowTool(agentPageTools.evaluate, async (wish) =>
  (await import('./read_page_by_script.ts')).evaluateInAgentPage(wish),
)
addWindowTool(agentPageTools.isInUse, async () => (await import('./look_at_page.ts')).isPageInUse())
addWindowTool(agentPageTools.picture, async (wish) =>
  (await import('./picture_of_page.ts')).pictureOfAgentPage(wish),
)
