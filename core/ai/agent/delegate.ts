import { z } from 'zod'
import type { AgentToolActivity, AgentToolOperation } from '../../../protocol/agent_tools.ts'
import { declareTool, foreignText, type ToolCall, type ToolResult } from '../runner/agent_tool.ts'
import { pagesAgentId } from './pages_assistant.ts'

const longestTitle = 80
/** Each has a model of its own, which costs, and pages that are all open at once. */
const mostAtOnce = 10

declareTool({
  name: 'runAgent',
  kind: 'runAgent',
  description:
    'Has an assistant do something on web pages: open sites, search there, press, type, fill in forms. It works in tabs of its own or in one that you name, and answers with what came of it. It knows nothing of this conversation, so tell it all it needs: what to achieve, on which sites or in which tab, with which words and values.',
  input: z.object({
    task: z.string().trim().min(1),
    wait: z
      .boolean()
      .default(true)
      .describe(
        `false to begin several tasks at once, ${mostAtOnce} at most; get what came of each with waitAgent`,
      ),
  }),
  isOffered: ({ isPrivate }) => !isPrivate,
  async run({ task, wait }, call) {
    const { background } = call
    if (wait) return delegate(task, call)
    if (background.size >= mostAtOnce)
      throw new Error(`${mostAtOnce} tasks have begun already: first get what came of one with waitAgent`)
    const name = String(Math.max(0, ...[...background.keys()].map(Number)) + 1)
    background.set(name, delegate(task, call))
    return { output: `Task ${name} has begun.` }
  },
})

declareTool({
  name: 'waitAgent',
  kind: 'waitAgent',
  description: 'Waits for a task that runAgent has begun with wait=false, and tells what came of it.',
  input: z.object({ task: z.string().describe('Its number') }),
  isOffered: ({ isPrivate }) => !isPrivate,
  async run({ task }, { background }) {
    const result = background.get(task)
    if (!result) throw new Error(`there is no task ${task} that you have not heard of yet`)
    const ended = await result
    background.delete(task)
    return ended
  },
})

/** Never fails: that it has failed is what came of it. */
async function delegate(task: string, call: ToolCall): Promise<ToolResult> {
  const title = task.replace(/\s+/g, ' ').slice(0, longestTitle)
  let count = 0
  const left: AgentToolActivity[] = []
  const note = ({ activities = [] }: AgentToolOperation) => {
    for (const activity of activities) {
      if (/^pageActions/.test(activity.kind)) count += activity.count ?? 0
      if (activity.kind === 'leaveToPerson' && activity.target) left.push(activity)
    }
  }
  const end = (output: string): ToolResult => {
    const actions = count > 0 ? [{ kind: 'pageActionsCompleted', count } as const] : []
    return { output, activities: [...actions, ...left, ...call.core.agentTabs.releasedAt(call.shownAt)] }
  }
  try {
    const result = await call.core.runner.delegate({ agentId: pagesAgentId, title, task, note }, call)
    const tabs = call.core.agentTabs.leftFor(call.shownAt.threadId).join(', ')
    const told = foreignText('an assistant that has read web pages', result || 'It has said nothing.')
    return end(tabs ? `${told}\n\nIt has worked in tab ${tabs}.` : told)
  } catch (error) {
    const { message } = error as Error
    if (count === 0) return end(`This has not been done: ${message}`)
    const tabs = call.core.agentTabs.leftFor(call.shownAt.threadId).join(', ')
    return end(
      `This has broken off: ${message}. ${count} steps on pages had been done before (tab ${tabs}), and stay done. Look there before you have any of them done again.`,
    )
  }
}
