import { atom } from 'jotai'

/** Who is signed in. */
export interface AccountSession {
  readonly accountId: string
}

/** Empty: there are no accounts yet. */
export const accountServiceProvider = atom<AccountSession | undefined>(undefined)
