import { desktopPanels, openDesktopPanel } from '../../browser/chrome/desktop_panels.ts'
import { useGlassModal } from '../../design/overlays/glass_modal_scope.ts'
import { PageNavigator } from '../../design/routes/PageNavigator.tsx'
import { pushPage } from '../../design/routes/pages.ts'
import { useTexts } from '../../l10n/l10n.ts'
import { AccountPage } from './AccountPage.tsx'
import styles from './open_account.module.css'

const panelId = 'browser-desktop-account'

desktopPanels.add(panelId, { render: () => <AccountPanel /> })

/** A panel where there is room beside it, else a page. `openPage` is for whoever opens that in a way of their own. */
export function openAccount(openPage = pushAccountPage): void {
  if (!openDesktopPanel(panelId)) void openPage()
}

function pushAccountPage(): Promise<void> {
  return pushPage((page) => <AccountPage onClose={() => page.close()} />)
}

/** Pages that the account page opens stay inside. */
function AccountPanel() {
  const panel = useGlassModal()
  const page = <AccountPage onClose={() => panel.close(undefined, 'user')} />
  return (
    <div className={styles.panel} role="dialog" aria-label={useTexts().browser.account.title}>
      <PageNavigator pages={[{ key: 'account', content: page }]} />
    </div>
  )
}
