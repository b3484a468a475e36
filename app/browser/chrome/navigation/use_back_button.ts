import { useAtomValue } from 'jotai'
import { endPageCover, isPageCoveredProvider } from '../../pages/fullscreen/system_back.ts'
import { canGoBackInTab, goBackInTab } from '../../workspace/workspace.ts'

/** What a press of a button for Back does; none while there is nothing to go back from. */
export function useBackButton(tabId: string): (() => void) | undefined {
  const isCovered = useAtomValue(isPageCoveredProvider)
  if (!isCovered && !canGoBackInTab(tabId)) return undefined
  return () => {
    if (!endPageCover()) void goBackInTab(tabId)
  }
}
