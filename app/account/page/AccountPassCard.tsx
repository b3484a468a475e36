import { useAtomValue } from 'jotai'
import { ArrowUpRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { AccountAvatar } from '../../design/pieces/AccountAvatar.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import { accountProvider } from '../account_session.ts'
import { AccountGlassCard } from '../pieces/AccountGlassCard.tsx'
import { BrandRow } from '../pieces/BrandRow.tsx'
import styles from './AccountPassCard.module.css'
import { GuestAvatar } from './GuestAvatar.tsx'

interface AccountPassCardProps {
  readonly onOpenSecurity: () => void
  readonly children: ReactNode
}

/** Who the person is here. For a guest it leads to the sign-in. */
export function AccountPassCard({ onOpenSecurity, children }: AccountPassCardProps) {
  const texts = useTexts().browser.account.dashboard
  const { session } = useAtomValue(accountProvider)
  return (
    <AccountGlassCard cornerRadius={28} padding={22} gradient="var(--pass-gradient)">
      <BrandRow />
      <div className={styles.person}>
        {session ? <AccountAvatar key={session.profile.accountId} /> : <GuestAvatar />}
        <div className={styles.names}>
          <h1>{session ? session.profile.primaryText : texts.guestTitle}</h1>
          <p>{session ? texts.welcomeBack : texts.guestSubtitle}</p>
        </div>
      </div>
      <div className={styles.services}>{children}</div>
      <footer className={styles.footer}>
        <p>{texts.passCaption}</p>
        <GlassActionButton
          height={40}
          cornerRadius={20}
          background="var(--strong-action)"
          contentColour="var(--on-strong-action)"
          data-testid={session ? 'browser-account-security-button' : 'browser-account-login-button'}
          onPressed={onOpenSecurity}
        >
          <span>{session ? texts.account : texts.login}</span>
          <ArrowUpRight aria-hidden size={16} />
        </GlassActionButton>
      </footer>
    </AccountGlassCard>
  )
}
