import { atom } from 'jotai'
import { store } from '../../platform/store.ts'
import { within } from '../../platform/time_limit.ts'
import { logWarning } from '../../telemetry/app_logger.ts'
import { accountCalls } from '../account_calls.ts'
import {
  type AvailableExternalAuthProvider,
  externalAuthAdapters,
  requireProviderKey,
} from './external_auth.ts'

const scope = 'ExternalAuthCatalogController'
/** Features that ask for the platform get this one. */
const platform = 'android'
const probePatienceMs = 5000
const catalogPatienceMs = 10_000
const freshForMs = 300_000

const providers = atom<readonly AvailableExternalAuthProvider[]>([])
/** Who else may sign a person in here, in the order in which they are offered. */
export const externalAuthCatalogProvider = atom((get) => get(providers))

let loadedAt: number | undefined

export async function refreshExternalCatalogIfStale(): Promise<void> {
  if (loadedAt !== undefined && Date.now() - loadedAt <= freshForMs) return
  const adapters = externalAuthAdapters()
  // Without an adapter nothing can be offered, whatever the service lists.
  if (adapters.size === 0) return
  const available = new Set<string>()
  for (const [key, adapter] of adapters) {
    try {
      if (await within(probePatienceMs, adapter.isAvailable())) available.add(key)
    } catch (error) {
      logWarning(`external_auth_availability_probe_failed provider=${key}`, { scope, error })
    }
  }
  const entries = await within(catalogPatienceMs, readCatalog()).catch((error) => {
    logWarning('external_auth_catalog_unavailable', { scope, error })
    return []
  })
  loadedAt = Date.now()
  const offered = entries.flatMap((entry) => {
    const adapter = adapters.get(entry.providerKey)
    const isOffered = available.has(entry.providerKey) && entry.platforms.includes(platform)
    return adapter && isOffered ? [{ entry, adapter }] : []
  })
  store.set(
    providers,
    offered.sort((a, b) => a.entry.sortOrder - b.entry.sortOrder),
  )
}

async function readCatalog() {
  const entries = await accountCalls.catalog()
  for (const { providerKey } of entries) requireProviderKey(providerKey)
  return entries
}
