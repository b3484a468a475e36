import { useAtomValue } from 'jotai'
import { useCallback, useEffect, useState } from 'react'
import { runRepositoryAction } from '../../core_bridge/runtime/repository_support.ts'
import { accountProvider, accountSession, sessionKeyOf } from '../account_session.ts'
import { refreshExternalCatalogIfStale } from '../external/external_catalog.ts'

export interface Identities {
  /** None before they have been read. */
  readonly providerKeys: ReadonlySet<string> | undefined
  readonly hasFailed: boolean
  readonly load: () => Promise<void>
}

/** What else signs in to this account, read for each session anew: the first question that tells one that has ended. */
export function useIdentities(): Identities {
  const account = useAtomValue(accountProvider)
  const key = sessionKeyOf(account)
  const [hasFailed, setHasFailed] = useState(false)
  const load = useCallback(async () => {
    setHasFailed(false)
    const { outcome } = await runRepositoryAction('account.externalIdentities', () =>
      accountSession.loadExternalIdentities(),
    )
    setHasFailed(outcome !== 'success')
    await refreshExternalCatalogIfStale()
  }, [])
  useEffect(() => {
    if (key !== undefined) void load()
  }, [key, load])
  useEffect(() => accountSession.onSessionDoubted(() => void load()), [load])
  const identities = account.externalIdentities
  const providerKeys = identities && new Set(identities.map(({ providerKey }) => providerKey))
  return { providerKeys, hasFailed, load }
}
