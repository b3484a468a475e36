import { z } from 'zod'
import { declareTool, type ToolResult } from '../runner/agent_tool.ts'
import { actOnPage } from './act_on_page.ts'
import { stepInput, stepOf } from './steps.ts'

/** What each run did last, where nothing has come of it. */
const idleSteps = new WeakMap<AbortSignal, string>()

declareTool({
  name: 'pageAct',
  kind: 'pageAct',
  description:
    'Does something on a page, step by step, and shows what has become of it. Without a tab it is the one that you work in. "open" leads your own tab elsewhere; with the tab "new" it opens another one.',
  input: z.object({
    tab: z.string().optional().describe('The number of a tab, or "new"'),
    steps: z.array(stepInput).min(1).max(20),
  }),
  async run(input, call): Promise<ToolResult> {
    const wish = JSON.stringify(input)
    if (idleSteps.get(call.signal) === wish)
      throw new Error('this changed nothing the last time. Look at the page again, and try another way.')
    const { hasEffect, ...result } = await actOnPage(input.steps.map(stepOf), input.tab, call)
    const isIdle = !hasEffect && input.steps.every((step) => step.do !== 'wait')
    if (isIdle) idleSteps.set(call.signal, wish)
    else idleSteps.delete(call.signal)
    return result
  },
})
