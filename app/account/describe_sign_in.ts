import { atom } from 'jotai'
import { store } from '../platform/store.ts'
import { accountProvider, sessionKeyOf } from './account_session.ts'

export const signInProvider = atom((get) => sessionKeyOf(get(accountProvider)))

/** By sign-in, so that whoever gets the reports can tell two of them apart. */
const contextIds = new Map<string, string>()

/** For reports of use: whether somebody is signed in, and who. */
export function describeSignIn() {
  const { session, isKnown } = store.get(accountProvider)
  const signIn = store.get(signInProvider)
  if (!session || signIn === undefined) {
    const authMode = isKnown ? 'anonymousAtObservation' : 'authContextUnavailable'
    return { authMode, accountId: undefined, authContextId: undefined } as const
  }
  return {
    authMode: 'accountClaim',
    accountId: session.profile.accountId,
    authContextId: contextIds.getOrInsertComputed(signIn, () => crypto.randomUUID()),
  } as const
}
