import { siteOf } from '../../../protocol/agent_sites.ts'
import type { TabTask } from '../agent/agent_tabs.ts'
import type { ToolCall } from '../runner/agent_tool.ts'
import { wishesOf } from '../web/known_addresses.ts'

export function taskOf({ executionId, agent, shownAt, signal }: ToolCall): TabTask {
  return { ...shownAt, id: executionId, agentId: agent.id, signal }
}

/** Others only read, and hold no tabs. */
export function canAct({ agent }: Pick<ToolCall, 'agent'>): boolean {
  return agent.tools.includes('pageAct')
}

/**
 * The tab that the model names, or the one in which it works, or the one that the person has asked about, or where the
 * conversation has last led.
 */
export function tabOf(call: ToolCall, named: string | undefined): string | undefined {
  const { core, askedAbout, shownAt } = call
  if (named !== undefined && !isOfTask(call, named))
    throw new Error(`tab ${named} is the person’s, and no part of your task`)
  const front = askedAbout && siteOf(askedAbout.url) !== undefined ? askedAbout.tabId : undefined
  return named ?? core.agentTabs.current(taskOf(call)) ?? front ?? core.agentTabs.leftFor(shownAt.threadId)[0]
}

/** What else the person has open is theirs. */
function isOfTask({ core, askedAbout, shownAt, threadNumber }: ToolCall, tabId: string): boolean {
  const { agentTabs } = core
  if (agentTabs.opened.has(tabId) || askedAbout?.tabId === tabId) return true
  if (agentTabs.leftFor(shownAt.threadId).includes(tabId)) return true
  return wishesOf(core.threadDb(threadNumber), threadNumber).some((wish) =>
    wish.match(/\d+/g)?.includes(tabId),
  )
}
