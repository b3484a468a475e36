import { HarmfulSites } from './harmful_sites.ts'
import { TrackerFilter } from './tracker_filter.ts'

export interface ProtectionLists {
  readonly harmfulSites: HarmfulSites
  readonly trackers: TrackerFilter
}

/** Import it with `loadProtectionLists`: the program is large, and the window can begin without it. */
export function readLists([hashes, filters]: readonly Uint8Array[]): ProtectionLists {
  return {
    harmfulSites: new HarmfulSites(hashes as Uint8Array),
    trackers: new TrackerFilter(filters as Uint8Array),
  }
}
