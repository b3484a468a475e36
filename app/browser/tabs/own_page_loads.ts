import { FeatureDoor } from '../../platform/feature_door.ts'
import type { BrowserTabRuntime } from './browser_tab.ts'
import type { InternalPageTarget } from './internal_pages.ts'

interface OwnPageLoads {
  reload(tab: BrowserTabRuntime): void
  stop(tab: BrowserTabRuntime): void
  /**
   * What the page is called that would ask the person before it goes; nothing when it lets them go. `comesBack`: the tab
   * will be there again with the next start.
   */
  holdsChanges?(tab: BrowserTabRuntime, comesBack: boolean): Promise<string | undefined>
  /** Asks the person where they would lose something. Without an address the page is to be loaded again. */
  mayLeave?(tab: BrowserTabRuntime, url?: string): Promise<boolean>
}

/** Pages of our own that show something that can be loaded again. All others have nothing of the kind. */
export const ownPageLoads = new FeatureDoor<InternalPageTarget, OwnPageLoads>([
  'history',
  'pdfViewer',
  'extension',
])
