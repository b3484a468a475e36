import { z } from 'zod'
import { type AgentPageScriptResult, agentPageTools } from '../../../protocol/agent_pages.ts'
import { protectedPageKind } from '../../../protocol/protected_pages.ts'
import { noteSeenPage } from '../agent/sites_of_task.ts'
import { declareTool, foreignText } from '../runner/agent_tool.ts'
import { tabOf } from './page_task.ts'
import { keptAway, lookAt, theirsNow } from './see_page.ts'

const longestValue = 20_000

declareTool({
  name: 'pageEval',
  kind: 'pageEval',
  description:
    'Evaluates a JavaScript expression on a page, to find or count what pageObserve does not show. It can only read.',
  input: z.object({ code: z.string().min(1), tab: z.string().optional().describe('The number of a tab') }),
  isReading: true,
  async run({ code, tab }, call) {
    const tabId = tabOf(call, tab)
    if (tabId === undefined) throw new Error('there is no page yet')
    const answer = await lookAt(tabId, call, (where, signal) =>
      call.core.runner.window.ask<AgentPageScriptResult>(agentPageTools.evaluate, { ...where, code }, signal),
    )
    if (answer.is !== 'done') throw new Error(theirsNow)
    const { url, value } = answer.value
    if (protectedPageKind(url) !== undefined) throw new Error(keptAway(tabId, url))
    noteSeenPage(call, url)
    return {
      output: foreignText('a page', value.slice(0, longestValue)),
      activities: [{ kind: 'executePage' }],
    }
  },
})
