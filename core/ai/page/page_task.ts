import { siteOf } from '../../../protocol/agent_sites.ts'
import type { TabTask } from '../agent/agent_tabs.ts'
import type { ToolCall } from '../runner/agent_tool.ts'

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
  const front = askedAbout && siteOf(askedAbout.url) !== undefined ? askedAbout.tabId : undefined
  return named ?? core.agentTabs.current(taskOf(call)) ?? front ?? core.agentTabs.leftFor(shownAt.threadId)[0]
}
