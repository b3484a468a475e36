import { atom } from 'jotai'
import { accountServiceProvider } from '../../account/account.ts'
import { store } from '../../platform/store.ts'
import { feedbackRepository } from './feedback_repository.ts'

const unread = atom(0)
/** Answers to the person's feedback that nobody has read yet. */
export const feedbackUnreadCountProvider = atom((get) => get(unread))

let latest = 0

/** For whoever has changed something about it. What can't be found out counts as none. */
export async function refreshUnreadCount(): Promise<void> {
  const asked = ++latest
  const isSignedIn = store.get(accountServiceProvider) !== undefined
  const result = isSignedIn ? await feedbackRepository.list() : undefined
  if (asked !== latest) return
  const items = result?.outcome === 'success' ? result.value : []
  store.set(
    unread,
    items.reduce((sum, { unreadCount }) => sum + unreadCount, 0),
  )
}

store.sub(accountServiceProvider, () => void refreshUnreadCount())
