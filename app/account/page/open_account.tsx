import { useState } from 'react'
import { desktopPanels, openDesktopPanel } from '../../browser/chrome/desktop_panels.ts'
import { useGlassModal } from '../../design/overlays/glass_modal_scope.ts'
import { PageNavigator } from '../../design/routes/PageNavigator.tsx'
import { pushPage } from '../../design/routes/pages.ts'
import { useTexts } from '../../l10n/l10n.ts'
import { AccountPage } from './AccountPage.tsx'
import styles from './open_account.module.css'

const panelId = 'browser-desktop-account'

desktopPanels.add(panelId, { render: () => <AccountPanel /> })

interface OpenOptions {
  /** Begins with the cloud sync in front. */
  readonly showsCloudSync?: boolean
  /** For whoever opens the page in a way of their own. */
  readonly openPage?: () => Promise<void>
}

let panelShowsCloudSync = false

/** A panel where there is room beside it, else a page. */
export function openAccount({
  showsCloudSync = false,
  openPage = () => pushPage((page) => <AccountPage onClose={() => page.close()} {...{ showsCloudSync }} />),
}: OpenOptions = {}): void {
  panelShowsCloudSync = showsCloudSync
  if (!openDesktopPanel(panelId)) void openPage()
}

/** Pages that the account page opens stay inside. */
function AccountPanel() {
  const panel = useGlassModal()
  const [showsCloudSync] = useState(panelShowsCloudSync)
  const page = <AccountPage onClose={() => panel.close(undefined, 'user')} {...{ showsCloudSync }} />
  return (
    <div className={styles.panel} role="dialog" aria-label={useTexts().browser.account.title}>
      <PageNavigator pages={[{ key: 'account', content: page }]} />
    </div>
  )
}
