import { FeatureDoor } from '../../platform/feature_door.ts'
import type { BrowserTabRuntime } from './browser_tab.ts'
import type { InternalPageTarget } from './internal_pages.ts'

interface OwnPageLoads {
  reload(tab: BrowserTabRuntime): void
  stop(tab: BrowserTabRuntime): void
}

/** Pages of our own that show something from elsewhere. All others have nothing to load. */
export const ownPageLoads = new FeatureDoor<InternalPageTarget, OwnPageLoads>(['pdfViewer', 'extension'])
