import { z } from 'zod'
import { type AdaptationFailure, adaptationTools } from '../../../protocol/adaptation.ts'
import { AgentToolResponse } from '../../../protocol/agent_tools.ts'
import { declareTool, foreignText, type PageNow, type ToolCall } from '../runner/agent_tool.ts'
import type { AdaptationSession } from './adaptation_store.ts'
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
    let isStuck: boolean
    try {
      const wish = { tabId: session.tab_id }
      isStuck = (await core.runner.window.ask(adaptationTools.show, wish, signal)) === 'stuck'
    } catch (error) {
      core.adaptations.store.change(session, { shows: before })
      throw error
    }
    const view = await seeShown(session, isStuck, call)
    const failures = isOn ? await readFailures(call) : ''
    return {
      output: [`The page is shown ${isOn ? 'with' : 'without'} your changes.`, failures]
        .filter(Boolean)
        .join('\n'),
      view,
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

/** So long a page may take to say what it shows. */
const patienceMs = 15_000

/** Code can hold a page for ever, or lead it away each time that it comes: then the person gets the original back. */
async function seeShown(session: AdaptationSession, isStuck: boolean, call: ToolCall): Promise<PageNow> {
  const { core, signal } = call
  const { tab_id: tabId, host } = session
  const limit = isStuck ? AbortSignal.abort() : AbortSignal.timeout(patienceMs)
  try {
    limit.throwIfAborted()
    const view = await seeOnlyPage({ tabId, host }, {}, { ...call, signal: AbortSignal.any([signal, limit]) })
    pageSessionOf(call)
    return view
  } catch (error) {
    if (signal.aborted || !core.adaptations.store.filesOf(session).code.trim()) throw error
    core.adaptations.store.change(session, { shows: 'original' })
    if (!limit.aborted)
      throw new Error(
        `${(error as Error).message}. If your code has led it away, mend that. The preview is off.`,
      )
    await core.runner.window.ask(adaptationTools.show, { tabId, isStuck: true }, signal)
    throw new Error(
      'with your code the page no longer answers: something in it may never end. The page is shown without it again.',
    )
  }
}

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
