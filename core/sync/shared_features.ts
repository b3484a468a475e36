import { sharedBookmarks } from '../bookmarks/shared_bookmarks.ts'
import type { SharedData } from './shared_data.ts'

/** All that travels. Each feature declares its own part in its folder. */
export const sharedFeatures: readonly SharedData[] = [sharedBookmarks]
