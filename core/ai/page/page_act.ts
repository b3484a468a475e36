import { z } from 'zod'
import { declareTool } from '../runner/agent_tool.ts'
import { actOnPage } from './act_on_page.ts'
import { stepInput, stepOf } from './steps.ts'

declareTool({
  name: 'pageAct',
  kind: 'pageAct',
  description:
    'Does something on a page, step by step, and shows what has become of it. Without a tab it is the one that you work in. "open" leads your own tab elsewhere; with the tab "new" it opens another one.',
  input: z.object({
    tab: z.string().optional().describe('The number of a tab, or "new"'),
    steps: z.array(stepInput).min(1).max(20),
  }),
  run: async ({ steps, tab }, call) => actOnPage(steps.map(stepOf), tab, call),
})
