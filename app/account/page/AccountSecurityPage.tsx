import { useAtomValue } from 'jotai'
import { type LucideIcon, Mail, ShieldCheck } from 'lucide-react'
import type { AccountSecurityFlowType } from '../../../protocol/account.ts'
import { PressableRow } from '../../design/lists/PressableRow.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import { accountProvider } from '../account_session.ts'
import { externalAuthAdapters } from '../external/external_auth.ts'
import { LinkedAccountsSection } from '../external/LinkedAccountsSection.tsx'
import { AccountGlassCard } from '../pieces/AccountGlassCard.tsx'
import { LinkButton } from '../sign_in/LinkButton.tsx'
import styles from './AccountSecurityPage.module.css'
import { maskEmail } from './mask_email.ts'
import type { Identities } from './use_identities.ts'

interface AccountSecurityPageProps {
  readonly identities: Identities
  readonly onChange: (action: AccountSecurityFlowType) => void
}

/** What signs in to the account, and where that is changed. */
export function AccountSecurityPage({ identities, onChange }: AccountSecurityPageProps) {
  const { browser } = useTexts()
  const texts = browser.account.securityPage
  const { session, transitionRunning } = useAtomValue(accountProvider)
  const email = maskEmail(session?.profile.email)
  const change = (action: AccountSecurityFlowType) => (transitionRunning ? undefined : () => onChange(action))
  return (
    <div className={styles.page} data-testid="browser-account-settings-page">
      <header className={styles.head}>
        <h1>{browser.account.dashboard.account}</h1>
        <ShieldCheck aria-hidden size={28} />
      </header>
      {externalAuthAdapters().size > 0 && (
        <>
          <LinkedSummary count={identities.providerKeys?.size} />
          <h2 className={styles.label}>{texts.identities}</h2>
          <LinkedAccountsSection hasFailed={identities.hasFailed} onRetry={() => void identities.load()} />
        </>
      )}
      <h2 className={styles.label}>{texts.credentials}</h2>
      <AccountGlassCard cornerRadius={24} className={styles.rows}>
        <SecurityCredentialRow
          icon={Mail}
          title={texts.email}
          subtitle={email ?? browser.account.emailNotSet}
          action={email === undefined ? texts.link : texts.change}
          onTap={change('changeEmail')}
          data-testid="account-security-changeEmail"
        />
        <SecurityCredentialRow
          icon={ShieldCheck}
          title={texts.password}
          subtitle={texts.passwordCaption}
          action={texts.manage}
          onTap={change('changePassword')}
          data-testid="account-security-changePassword"
        />
      </AccountGlassCard>
      <div className={styles.deletion}>
        <LinkButton
          isQuiet
          label={texts.deleteAccount}
          onPressed={change('deleteAccount')}
          data-testid="account-security-deleteAccount"
        />
      </div>
    </div>
  )
}

function LinkedSummary({ count }: { readonly count: number | undefined }) {
  const texts = useTexts().browser.account.securityPage
  const text = count === undefined ? texts.readingStatus : texts.noLinkedMethods
  return (
    <p className={styles.summary} data-linked={Boolean(count) || undefined}>
      {count ? texts.linkedMethods({ count }) : text}
    </p>
  )
}

interface SecurityCredentialRowProps {
  readonly icon: LucideIcon
  readonly title: string
  readonly subtitle: string
  readonly action: string
  readonly onTap: (() => void) | undefined
  readonly 'data-testid': string
}

function SecurityCredentialRow({ icon: Icon, title, subtitle, action, ...rest }: SecurityCredentialRowProps) {
  return (
    <PressableRow {...rest} className={styles.row}>
      <Icon aria-hidden size={20} />
      <span className={styles.texts}>
        <strong>{title}</strong>
        <span>{subtitle}</span>
      </span>
      <span className={styles.action}>{action}</span>
    </PressableRow>
  )
}
