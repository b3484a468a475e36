/// <reference path="./binary_files.d.ts" />
import { logError } from '../../telemetry/app_logger.ts'
import harmfulSiteHashes from './harmful_sites.bin'
import type { ProtectionLists } from './protection_lists.ts'
import trackerFilters from './tracker_filters.bin'

export let protectionLists: ProtectionLists | undefined

let loading: Promise<void> | undefined

/** Resolves also when the lists can't be had: people can browse without them. */
export function loadProtectionLists(): Promise<void> {
  loading ??= load()
  return loading
}

async function load(): Promise<void> {
  try {
    const files = Promise.all([harmfulSiteHashes, trackerFilters].map(read))
    const [{ readLists }, lists] = await Promise.all([import('./protection_lists.ts'), files])
    protectionLists = readLists(lists)
  } catch (error) {
    logError('protection_lists_failed', error, 'PageProtection')
  }
}

async function read(address: string): Promise<Uint8Array> {
  return new Uint8Array(await (await fetch(address)).arrayBuffer())
}
