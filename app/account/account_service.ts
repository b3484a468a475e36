import { atom } from 'jotai'
import { accountProvider } from './account_session.ts'

/** Who is signed in. */
export interface AccountSession {
  readonly accountId: string
}

const accountId = atom((get) => get(accountProvider).session?.profile.accountId)

export const accountServiceProvider = atom((get): AccountSession | undefined => {
  const id = get(accountId)
  return id === undefined ? undefined : { accountId: String(id) }
})
