import { createContext, useCallback, useContext } from 'react'
import { openNewTabFromScreen } from '../../../browser/workspace/workspace.ts'

/** How the chat gives the workspace back, from wherever it lies over it. */
export const LeaveChat = createContext(() => {})

/** Whoever follows a link wants to see where it leads. */
export function useOpenLinkFromChat(): (url: string) => void {
  const leave = useContext(LeaveChat)
  return useCallback(
    (url) => {
      leave()
      void openNewTabFromScreen(url)
    },
    [leave],
  )
}
