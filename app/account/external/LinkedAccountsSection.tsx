import { useAtomValue } from 'jotai'
import { BadgeCheck, CircleCheck, RefreshCw, Smartphone, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import type { ExternalIdentity } from '../../../protocol/account.ts'
import { showGlassAlert } from '../../design/overlays/glass_alert.tsx'
import { showBrowserToast, showFailureToast } from '../../design/overlays/toasts.ts'
import { DashedOutline } from '../../design/pieces/DashedOutline.tsx'
import { Spinner } from '../../design/pieces/Spinner.tsx'
import { type pushPage, usePushPage } from '../../design/routes/pages.ts'
import { currentTranslations, useTexts } from '../../l10n/l10n.ts'
import { accountActions } from '../account_actions.ts'
import { accountProvider, accountSession } from '../account_session.ts'
import { AccountGlassCard } from '../pieces/AccountGlassCard.tsx'
import { IconTitle } from '../pieces/IconTitle.tsx'
import { openAccountAuthPage } from '../sign_in/open_account_auth_page.tsx'
import { accountLinking } from './account_linking.ts'
import { externalAuthCatalogProvider } from './external_catalog.ts'
import { describeExternalAuthFailure, externalProviderLabel } from './external_texts.ts'
import styles from './LinkedAccountsSection.module.css'
import { ProviderSymbol } from './ProviderSymbol.tsx'

const providers = [
  { key: 'apple', unavailable: 'appleUnavailable' },
  { key: 'huawei', unavailable: 'huaweiUnavailable' },
  { key: 'wechat', unavailable: 'wechatUnavailable' },
] as const

interface LinkedAccountsSectionProps {
  readonly hasFailed: boolean
  readonly onRetry: () => void
}

/** The accounts elsewhere that sign in to this one. */
export function LinkedAccountsSection({ hasFailed, onRetry }: LinkedAccountsSectionProps) {
  const texts = useTexts().browser.account.bindings
  const push = usePushPage()
  const { externalIdentities, transitionRunning } = useAtomValue(accountProvider)
  const offered = useAtomValue(externalAuthCatalogProvider)
  const linking = useAtomValue(accountLinking.stateProvider)
  const isLinking = linking.status === 'acquiringCredential' || linking.status === 'authenticating'
  const ifFree = (run: () => unknown) => (transitionRunning || isLinking ? undefined : () => void run())

  if (!externalIdentities) {
    return (
      <AccountGlassCard
        cornerRadius={24}
        padding={18}
        className={styles.status}
        onTap={hasFailed ? ifFree(onRetry) : undefined}
        data-testid="browser-account-external-identities-loading"
      >
        {hasFailed ? <RefreshCw aria-hidden size={18} /> : <Spinner size={16} />}
        {hasFailed ? texts.loadFailed : texts.loading}
      </AccountGlassCard>
    )
  }
  return (
    <div className={styles.tiles}>
      <LinkedAccountTile
        title={texts.phone}
        icon={<Smartphone aria-hidden size={24} />}
        state="unavailable"
        onTap={ifFree(() => sayUnavailable('phoneUnavailable'))}
        data-testid="browser-account-binding-phone"
      />
      {providers.map(({ key, unavailable }) => {
        const identity = externalIdentities.find(({ providerKey }) => providerKey === key)
        const isOffered = offered.some(({ entry }) => entry.providerKey === key)
        const press = () => {
          if (identity) return unlink(identity)
          return isOffered ? link(key, push) : sayUnavailable(unavailable)
        }
        return (
          <LinkedAccountTile
            key={key}
            title={externalProviderLabel(key)}
            icon={<ProviderSymbol providerKey={key} size={24} />}
            state={identity ? 'linked' : isOffered ? 'available' : 'unavailable'}
            onTap={ifFree(press)}
            data-testid={`browser-account-binding-${key}`}
          />
        )
      })}
    </div>
  )
}

interface LinkedAccountTileProps {
  readonly title: string
  readonly icon: ReactNode
  readonly state: 'linked' | 'available' | 'unavailable'
  readonly onTap: (() => void) | undefined
  readonly 'data-testid': string
}

function LinkedAccountTile({ title, icon, state, ...rest }: LinkedAccountTileProps) {
  const { bindings, securityPage } = useTexts().browser.account
  const status = {
    linked: bindings.bound,
    available: securityPage.linkIdentity,
    unavailable: securityPage.unavailable,
  }
  const isLinked = state === 'linked'
  return (
    <AccountGlassCard
      {...rest}
      cornerRadius={22}
      padding={16}
      className={styles.tile}
      borderColour={isLinked ? 'light-dark(rgb(63 143 99 / 45%), rgb(143 208 172 / 45%))' : 'transparent'}
    >
      {!isLinked && <DashedOutline />}
      <span className={styles.icons}>
        {icon}
        {isLinked && <BadgeCheck aria-hidden size={18} />}
      </span>
      <strong className={styles.title}>{title}</strong>
      <span className={styles.state} data-state={state}>
        {status[state]}
      </span>
    </AccountGlassCard>
  )
}

async function link(providerKey: string, push: typeof pushPage): Promise<void> {
  await accountLinking.start(providerKey)
  const { status, error = 'unknown' } = accountLinking.state
  if (status === 'authenticated') {
    showBrowserToast(CircleCheck, currentTranslations().browser.account.external.linked)
  } else if (status === 'flowPending') await openAccountAuthPage({ push })
  else if (status === 'failed') showFailureToast(describeExternalAuthFailure(error))
}

async function unlink({ id, providerKey }: ExternalIdentity): Promise<void> {
  const isSure = await showGlassAlert<boolean>(() => {
    const { unlink, unlinkConfirmTitle, unlinkConfirmMessage } =
      currentTranslations().browser.account.external
    return {
      title: (
        <IconTitle icon={TriangleAlert} isDanger>
          {unlinkConfirmTitle}
        </IconTitle>
      ),
      message: unlinkConfirmMessage({ provider: externalProviderLabel(providerKey) }),
      actions: [
        { label: currentTranslations().dialog.cancel, value: false },
        { label: unlink, value: true, isDestructive: true, testId: 'account-unlink-confirm' },
      ],
    }
  })
  if (!isSure || (await accountActions.removeExternalIdentity(id))) return
  const { errorMessage } = accountSession.state
  if (errorMessage !== undefined) showFailureToast(errorMessage)
}

async function sayUnavailable(
  reason: 'phoneUnavailable' | (typeof providers)[number]['unavailable'],
): Promise<void> {
  await showGlassAlert(() => {
    const { account, auth } = currentTranslations().browser
    const { unavailableTitle, bindings } = account
    const actions = [{ label: auth.ok }]
    return { title: unavailableTitle, message: bindings[reason], actions }
  })
}
