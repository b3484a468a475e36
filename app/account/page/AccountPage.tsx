import { useAtomValue } from 'jotai'
import { ChevronLeft, LogOut, Settings, ShieldQuestionMark } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { SegmentedPager } from '../../design/controls/SegmentedPager.tsx'
import { ViewSwitcher } from '../../design/motion/components/ViewSwitcher.tsx'
import { easeOutCubic } from '../../design/motion/motion.ts'
import { useBackHandler } from '../../design/overlays/glass_modal_scope.ts'
import { usePushPage } from '../../design/routes/pages.ts'
import { currentTranslations, useTexts } from '../../l10n/l10n.ts'
import { accountProvider } from '../account_session.ts'
import { AccountBarButton, AccountPageFrame } from '../pieces/AccountPageFrame.tsx'
import { openAccountAuthPage } from '../sign_in/open_account_auth_page.tsx'
import { AccountOverviewPage } from './AccountOverviewPage.tsx'
import { AccountSecurityPage } from './AccountSecurityPage.tsx'
import { accountServices } from './account_page_door.ts'
import { showSecurityGuide } from './security_guide.tsx'
import { askAndSignOut } from './sign_out.tsx'
import { useIdentities } from './use_identities.ts'

const pageChange = { durationMs: 360, curve: easeOutCubic }
const dockChange = { durationMs: 160 }

interface AccountPageProps {
  readonly onClose: () => void
  /** Begins with the cloud sync in front. */
  readonly showsCloudSync?: boolean
}

/** Who the person is here, and what keeps that safe. Further pages open where this one is, also inside a panel. */
export function AccountPage({ onClose, showsCloudSync = false }: AccountPageProps) {
  const texts = useTexts().browser.account
  const push = usePushPage()
  const account = useAtomValue(accountProvider)
  const [index, setIndex] = useState(0)
  const identities = useIdentities()
  const isSignedIn = account.session !== undefined
  const showsSecurity = index === 1 && isSignedIn
  const showOverview = () => setIndex(0)
  const openSecurity = () =>
    isSignedIn ? setIndex(1) : void openAccountAuthPage({ push, entryPoint: 'account' })
  const signOut = async () => {
    if (await askAndSignOut()) showOverview()
  }
  useBackHandler(showsSecurity ? showOverview : undefined)
  const cloudSync = accountServices.get('cloudSync')
  const openCloudSync = () => cloudSync?.open(push)
  const showAtOnce = useEffectEvent(() => showsCloudSync && openCloudSync())
  useEffect(() => void showAtOnce(), [])

  const overview = {
    key: 'account-overview',
    content: (
      <AccountOverviewPage
        onOpenSecurity={openSecurity}
        onLeave={onClose}
        services={cloudSync && <cloudSync.Pill onOpen={openCloudSync} />}
      />
    ),
  }
  const security = {
    key: 'account-security',
    content: (
      <AccountSecurityPage
        identities={identities}
        onChange={(action) => void openAccountAuthPage({ push, action })}
      />
    ),
  }
  const dock = showsSecurity ? (
    <GlassActionButton
      icon={LogOut}
      label={texts.securityPage.signOut}
      width="100%"
      height={52}
      cornerRadius={26}
      background="var(--danger-tint)"
      contentColour="var(--on-danger-tint)"
      data-testid="browser-account-logout-button"
      onPressed={() => void signOut()}
    />
  ) : (
    cloudSync && (
      <cloudSync.Dock
        onOpen={() =>
          isSignedIn ? openCloudSync() : void openAccountAuthPage({ push, entryPoint: 'account' })
        }
      />
    )
  )
  return (
    <AccountPageFrame
      data-testid="browser-page"
      scrollable={false}
      leading={
        <AccountBarButton
          icon={ChevronLeft}
          tooltip={currentTranslations().app.back}
          data-testid={showsSecurity ? 'browser-account-settings-back' : 'browser-account-page-close'}
          onPressed={showsSecurity ? showOverview : onClose}
        />
      }
      trailing={
        <AccountBarButton
          icon={showsSecurity ? ShieldQuestionMark : Settings}
          tooltip={showsSecurity ? texts.securityPage.guide : texts.dashboard.account}
          data-testid={showsSecurity ? 'browser-account-security-guide' : 'browser-account-settings-button'}
          onPressed={showsSecurity ? showSecurityGuide : openSecurity}
        />
      }
      dock={
        dock && (
          <ViewSwitcher viewKey={showsSecurity ? 'signOut' : 'cloudSync'} timing={dockChange}>
            {dock}
          </ViewSwitcher>
        )
      }
    >
      <SegmentedPager
        selectedIndex={showsSecurity ? 1 : 0}
        onChanged={setIndex}
        transition={pageChange}
        pages={isSignedIn ? [overview, security] : [overview]}
      />
    </AccountPageFrame>
  )
}
