/// <reference path="./binary_files.d.ts" />
import harmfulSiteHashes from './harmful_sites.bin' with { type: 'bytes' }
import { HarmfulSites } from './harmful_sites.ts'
import { TrackerFilter } from './tracker_filter.ts'
import trackerFilters from './tracker_filters.bin' with { type: 'bytes' }

/** A megabyte that the window does not need before its first page: import it with `loadProtectionLists`. */
export const harmfulSites = new HarmfulSites(harmfulSiteHashes)
export const trackers = new TrackerFilter(trackerFilters)
