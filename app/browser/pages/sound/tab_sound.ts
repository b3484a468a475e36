/** Which tabs are heard, and which are silenced: by a person here, or by an extension. */
import { pair } from '../../../l10n/l10n.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { addTabPageService } from '../../tabs/page_services.ts'
import { type BrowserTabState, mutedByPerson } from '../../tabs/tab_state.ts'

addTabPageService((tab) => ({ onAudioStateChanged: (_, isAudible) => tab.update({ isAudible }) }))

export function isMuted({ mutedBy }: BrowserTabState): boolean {
  return mutedBy !== undefined
}

/** Whoever has silenced the tab. */
export function toggleSound(tab: BrowserTabRuntime | undefined): void {
  tab?.update({ mutedBy: isMuted(tab.state) ? undefined : mutedByPerson })
}

export function soundCommandName(state: BrowserTabState): string {
  return isMuted(state) ? pair('取消标签页静音', 'Unmute Tab') : pair('将标签页静音', 'Mute Tab')
}
