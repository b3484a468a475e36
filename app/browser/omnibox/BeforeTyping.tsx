import { atom } from 'jotai'
import { isHomeContent } from '../tabs/tab_state.ts'
import { activeTabProvider, startPageArrivalProvider } from '../workspace/workspace.ts'
import { type BeforeTypingProps, beforeTyping } from './omnibox_door.ts'

/** The start page shows all that by itself, and whoever opens one is in the address field at once. */
export const offersBeforeTypingProvider = atom((get) => {
  const state = get(activeTabProvider)
  const isOnStartPage = state === undefined || isHomeContent(state) || get(startPageArrivalProvider)
  return !isOnStartPage && beforeTyping.entries().length > 0
})

export function BeforeTyping(props: BeforeTypingProps) {
  return beforeTyping.entries().map(([id, Panel]) => <Panel key={id} {...props} />)
}
