import { readFileSync } from 'node:fs'
import {
  type AgentPageScriptResult,
  type AgentPageView,
  type AgentPageViewWish,
  agentPageTools,
} from '../../../protocol/agent_pages.ts'
import type { PageReaders } from '../../../protocol/page_readers.ts'
import { protectedPageKind } from '../../../protocol/protected_pages.ts'
import { noteSeenPage } from '../agent/sites_of_task.ts'
import { describeView, keptAway, lookAt, seePage, theirsNow } from '../page/see_page.ts'
import { foreignText, type PageNow, type ToolCall } from '../runner/agent_tool.ts'
import { threadByNumber } from '../threads/thread_rows.ts'
import type { AdaptationSession } from './adaptation_store.ts'
import { isOfTab } from './adaptations.ts'

/** Fails when the tab shows something else by now. */
export function sessionOf({ core, threadNumber }: ToolCall, site?: string): AdaptationSession {
  return core.adaptations.ofThread(threadByNumber(core.threadDb(threadNumber), threadNumber).id, site)
}

/** Of a tab, with a page that can be seen. */
export function pageSessionOf(call: ToolCall): AdaptationSession {
  const session = sessionOf(call)
  if (isOfTab(session)) return session
  throw new Error('there is no page to look at: the person has only named the site')
}

/** The person may have gone on while the page was asked: nothing of another one is told. */
export function seeOnlyPage(
  { tabId, host }: { readonly tabId: string; readonly host: string },
  wish: AgentPageViewWish,
  call: ToolCall,
): Promise<PageNow> {
  return seePage(tabId, wish, call, (view: AgentPageView) => {
    if (view.tabId !== tabId || URL.parse(view.url)?.host !== host) throw new Error(elsewhere(host))
    return describeView(view)
  })
}

const scriptFile = new URL('../../../.build/page_scripts/page_readers.js', import.meta.url)
let script: string | undefined

/** It can only read. */
export async function readOwnPage<N extends keyof PageReaders>(
  call: ToolCall,
  reader: N,
  asked: Parameters<PageReaders[N]>[0],
): Promise<string> {
  const { tab_id: tabId, host } = pageSessionOf(call)
  script ??= readFileSync(scriptFile, 'utf8')
  const code = `(() => { const vexlanReaders = {}\n${script}\nreturn vexlanReaders.${reader}(${JSON.stringify(asked)}) })()`
  const answer = await lookAt(tabId, call, (where, signal) =>
    call.core.runner.window.ask<AgentPageScriptResult>(agentPageTools.evaluate, { ...where, code }, signal),
  )
  if (answer.is !== 'done') throw new Error(theirsNow)
  const { url, value } = answer.value
  if (protectedPageKind(url) !== undefined) throw new Error(keptAway(tabId, url))
  if (URL.parse(url)?.host !== host) throw new Error(elsewhere(host))
  noteSeenPage(call, url)
  return foreignText('a page', value)
}

function elsewhere(host: string): string {
  return `the person has another page in front now, not one of ${host}`
}
