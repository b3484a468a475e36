import { atom } from 'jotai'
import { store } from '../../../platform/store.ts'

const openCount = atom(0)
export const isChatOpenProvider = atom((get) => get(openCount) > 0)

/** From then on until the answer is called, a chat is on the screen. */
export function markChatOpen(): () => void {
  store.set(openCount, (count) => count + 1)
  return () => store.set(openCount, (count) => count - 1)
}

/** Another number for each time that somebody is led to a chat: the list of all chats then gives way to it. */
export const leadsToChatProvider = atom(0)
