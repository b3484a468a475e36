/** What runs here: for the page `vexlan://version`, and for whoever shows the version or sends it. */
import { ownPages } from '../../browser/tabs/OwnPage.tsx'
import { VersionPage } from './VersionPage.tsx'

export {
  type BrowserVersionInfo,
  loadBrowserVersion,
  versionFailureText,
  versionLabel,
} from './version_service.ts'

ownPages.add('version', VersionPage)
