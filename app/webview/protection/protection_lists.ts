/// <reference path="./binary_files.d.ts" />
import { logError } from '../../telemetry/app_logger.ts'
import type { HarmfulSites } from './harmful_sites.ts'
import type { TrackerFilter } from './tracker_filter.ts'

/** Loaded for the first page, not for the window: until then there is nothing to protect from. */
export const protectionLists: {
  trackers?: TrackerFilter
  harmfulSites?: HarmfulSites
} = {}

let loading: Promise<void> | undefined

/** Resolves also when the lists can't be had: people can browse without them. */
export function loadProtectionLists(): Promise<void> {
  loading ??= load().catch((error) => logError('protection_lists_failed', error, 'PageProtection'))
  return loading
}

async function load(): Promise<void> {
  const [{ TrackerFilter }, { HarmfulSites }, filters, hashes] = await Promise.all([
    import('./tracker_filter.ts'),
    import('./harmful_sites.ts'),
    import('./tracker_filters.bin', { with: { type: 'bytes' } }),
    import('./harmful_sites.bin', { with: { type: 'bytes' } }),
  ])
  protectionLists.trackers = new TrackerFilter(filters.default)
  protectionLists.harmfulSites = new HarmfulSites(hashes.default)
}
