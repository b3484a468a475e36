import { z } from 'zod'
import { type AdaptationFailure, adaptationTools } from '../../../protocol/adaptation.ts'
import { AgentToolResponse } from '../../../protocol/agent_tools.ts'
import { declareTool, foreignText, type ToolCall } from '../runner/agent_tool.ts'
import { pageSessionOf, seeOnlyPage } from './own_page.ts'

declareTool({
  name: 'adaptationPreview',
  kind: 'adaptationPreview',
  description:
    'Shows the person the page with your files, or without them to compare, and answers with what stands there then.',
  input: z.object({ isOn: z.boolean().default(true) }),
  async run({ isOn }, call) {
    const { core, signal } = call
    const session = pageSessionOf(call)
    if (!core.adaptations.store.draft(session))
      throw new Error('there is nothing new to show: write something first')
    const before = session.shows
    core.adaptations.store.change(session, { shows: isOn ? 'draft' : 'original' })
    try {
      await core.runner.window.ask(adaptationTools.show, { tabId: session.tab_id }, signal)
    } catch (error) {
      core.adaptations.store.change(session, { shows: before })
      throw error
    }
    const failures = isOn ? await readFailures(call) : ''
    return {
      output: [`The page is shown ${isOn ? 'with' : 'without'} your changes.`, failures]
        .filter(Boolean)
        .join('\n'),
      view: await seeOnlyPage({ tabId: session.tab_id, host: session.host }, {}, call),
      response: AgentToolResponse.of.raw({ content: JSON.stringify({ enabled: isOn }) }),
      activities: [{ kind: isOn ? 'previewAdaptation' : 'discardAdaptation' }],
    }
  },
})

declareTool({
  name: 'pageRuntimeDiagnostics',
  kind: 'pageRuntimeDiagnostics',
  description: 'Tells the errors that your code has had in the page since it was loaded.',
  input: z.object({}),
  isReading: true,
  run: async (_, call) => ({ output: (await readFailures(call)) || 'There were none.' }),
})

async function readFailures(call: ToolCall): Promise<string> {
  const { id, tab_id: tabId } = pageSessionOf(call)
  const wish = { tabId, sessionId: id }
  const failures = await call.core.runner.window.ask<AdaptationFailure[]>(
    adaptationTools.failures,
    wish,
    call.signal,
  )
  return failures.length === 0 ? '' : foreignText('your code in the page', failures.join('\n\n'))
}
