import { createContext, useContext } from 'react'

export const DismissSheet = createContext<(result?: unknown) => Promise<void>>(async () => {})

/**
 * Closes the sheet that the component is in, with its own motion, and resolves when it has gone; at once where there
 * is no sheet.
 *
 *     const dismissEnclosingSheet = useDismissEnclosingSheet()
 *     <Row onTap={() => dismissEnclosingSheet().then(startNewChat)} />
 */
export function useDismissEnclosingSheet(): (result?: unknown) => Promise<void> {
  return useContext(DismissSheet)
}
