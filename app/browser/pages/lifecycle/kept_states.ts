import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import type { KeptPageState } from './kept_page_state.ts'

/** Of the tabs that have a page. */
export const keptStates = new WeakMap<BrowserTabRuntime, KeptPageState>()

export function showsAnswerToForm(tab: BrowserTabRuntime): boolean {
  return keptStates.get(tab)?.isAnswerToForm === true
}
