import { agentPageCommands } from '../../../../protocol/agent_page_words.ts'
import type { AgentPageScriptResult, AgentPageScriptWish } from '../../../../protocol/agent_pages.ts'
import { pageToRead } from './look_at_page.ts'

export async function evaluateInAgentPage({
  tabId,
  code,
}: AgentPageScriptWish): Promise<AgentPageScriptResult> {
  const { url, page } = await pageToRead(tabId)
  return { url, value: await page.callEngine(agentPageCommands.evaluate, { code }, '') }
}
