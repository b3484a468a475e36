import { agentPageCommands } from '../../../../protocol/agent_page_words.ts'
import { siteOf } from '../../../../protocol/agent_sites.ts'
import { findTab } from '../../../browser/tabs/open_tabs.ts'
import { effectiveUrl } from '../../../browser/tabs/tab_state.ts'

/** What the person is to press themselves, by its tab. */
const left = new Map<string, string>()

export function noteLastStep(tabId: string, target: string): void {
  left.set(tabId, target)
}

const drawn = 'await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))'

/** Once: whoever reads on has scrolled there for a reason. */
export async function bringLastStepIntoSight(tabId: string): Promise<void> {
  const target = left.get(tabId)
  left.delete(tabId)
  const tab = findTab(tabId)
  const page = tab?.page
  const site = tab && siteOf(effectiveUrl(tab.state))
  if (target === undefined || !page || site === undefined) return
  try {
    // The page has just been made smaller.
    await page.callAsyncJavaScript(drawn)
    const step = { kind: 'scroll', to: target } as const
    await page.callEngine(agentPageCommands.act, { step, sites: [site] }, { kind: 'done' })
  } catch (error) {
    page.ignoreIfClosed(error)
  }
}
