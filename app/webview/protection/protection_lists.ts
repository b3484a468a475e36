/// <reference path="./binary_files.d.ts" />
import harmfulSiteHashes from './harmful_sites.bin'
import { HarmfulSites } from './harmful_sites.ts'
import { TrackerFilter } from './tracker_filter.ts'
import trackerFilters from './tracker_filters.bin'

const [hashes, filters] = await Promise.all([harmfulSiteHashes, trackerFilters].map(read))

/** A megabyte that the window does not need before its first page: import it with `loadProtectionLists`. */
export const harmfulSites = new HarmfulSites(hashes as Uint8Array)
export const trackers = new TrackerFilter(filters as Uint8Array)

async function read(address: string): Promise<Uint8Array> {
  return new Uint8Array(await (await fetch(address)).arrayBuffer())
}
