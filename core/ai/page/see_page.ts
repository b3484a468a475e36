import { withoutTokens } from '../../../protocol/address_tokens.ts'
import { type AgentPageView, type AgentPageViewWish, agentPageTools } from '../../../protocol/agent_pages.ts'
import { siteOf } from '../../../protocol/agent_sites.ts'
import { cutText } from '../../../protocol/page_lengths.ts'
import { protectedPageKind } from '../../../protocol/protected_pages.ts'
import type { TabAnswer } from '../agent/agent_tabs.ts'
import { noteSeenPage } from '../agent/sites_of_task.ts'
import { foreignText, type PageNow, type ToolCall } from '../runner/agent_tool.ts'
import { canAct, taskOf } from './page_task.ts'

export const theirsNow = 'The person has kept this tab for themselves, or closed it. Leave it alone.'

/**
 * What a page shows, for the model. Where only the person may be, they get the tab, and the run waits until they are
 * through.
 */
export async function seePage(
  tabId: string,
  wish: AgentPageViewWish,
  call: ToolCall,
  describe: (view: AgentPageView) => string = describeView,
): Promise<PageNow> {
  const answer = await lookAt(tabId, call, (tab, signal) =>
    call.core.runner.window.ask<AgentPageView>(agentPageTools.view, { ...wish, ...tab }, signal),
  )
  if (answer.is === 'gone') return { tabId, text: theirsNow }
  return answer.is === 'person'
    ? seePage(tabId, wish, call, describe)
    : showView(answer.value, call, describe)
}

export async function showView(
  view: AgentPageView,
  call: ToolCall,
  describe: (view: AgentPageView) => string = describeView,
): Promise<PageNow> {
  const { tabId, url } = view
  const kind = protectedPageKind(url)
  if (kind === undefined) {
    noteSeenPage(call, url, view.otherPages)
    return { tabId, text: describe(view) }
  }
  if (kind === 'internal')
    return { tabId, text: `Tab ${tabId} is empty, or shows a page of the browser itself.` }
  if (!canAct(call)) return { tabId, text: keptAway(tabId, url) }
  const task = taskOf(call)
  const question = { kind: 'takeOver', subjects: [siteOf(url) ?? url] } as const
  if ((await call.core.agentTabs.handOver(task, tabId, question)) === 'gone')
    return { tabId, text: theirsNow }
  const next = await lookAt(tabId, call, (tab, signal) =>
    call.core.runner.window.ask<AgentPageView>(agentPageTools.view, tab, signal),
  )
  if (next.is !== 'done') return { tabId, text: theirsNow }
  if (protectedPageKind(next.value.url) !== undefined) return { tabId, text: keptAway(tabId, next.value.url) }
  // What had changed before is no news any more.
  return showView(next.value, call)
}

/** What the person has in front they go on using, and nobody has to hold it to read it. */
export async function lookAt<T>(
  tabId: string,
  call: ToolCall,
  look: (tab: { readonly tabId?: string }, signal: AbortSignal) => Promise<T>,
): Promise<TabAnswer<T>> {
  const { agentTabs, frontTab } = call.core
  const task = taskOf(call)
  if (agentTabs.isKept(task, tabId)) return { is: 'gone' }
  if (frontTab.read()?.tabId === tabId && !agentTabs.isHeld(tabId))
    return look({}, call.signal).then((value) => ({ is: 'done', value }))
  const lookThere = (signal: AbortSignal) => look({ tabId }, signal)
  return canAct(call)
    ? agentTabs.use(task, tabId, { phase: 'reading' }, lookThere)
    : agentTabs.look(task, tabId, lookThere)
}

export function keptAway(tabId: string, url: string): string {
  return `Tab ${tabId} shows a page of ${siteOf(url)} on which the browser lets no assistant look or act: one for signing in, paying, a bank or an authority. Only the person can go on there. Tell them so.`
}

/** A page with many frames could fill all that a model can read. */
const longestContent = 60_000

export function describeView(
  { tabId, url, title, isLoading, content, above, below, dialog }: AgentPageView,
  changes = '',
): string {
  const lines = [
    changes && `What has changed:\n${changes}\n`,
    `${title}\n${withoutTokens(url)}`,
    dialog && `The page asks (${dialog.kind}), and waits for answerDialog: ${dialog.message}`,
    isLoading && '(still loading)',
    above > 0 && `(${above} more above: scroll up, or search)`,
    cutText(content, longestContent),
    content.length > longestContent && '(the rest is left out: search, or scroll)',
    below > 0 && `(${below} more below: scroll down, or search)`,
  ]
  return `Tab ${tabId} now. ${foreignText('a page', lines.filter(Boolean).join('\n'))}`
}
