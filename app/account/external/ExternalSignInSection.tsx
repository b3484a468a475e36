import { useAtomValue } from 'jotai'
import { useEffect, useState } from 'react'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { showGlassAlert } from '../../design/overlays/glass_alert.tsx'
import { currentTranslations, pair, useTexts } from '../../l10n/l10n.ts'
import { authFlowDiagnostics } from '../diagnostics/auth_flow_diagnostics.ts'
import styles from './ExternalSignInSection.module.css'
import type { ExternalAuthError } from './external_auth.ts'
import { externalAuthCatalogProvider, refreshExternalCatalogIfStale } from './external_catalog.ts'
import { ExternalAuthCoordinator } from './external_coordinator.ts'
import { externalProviderLabel } from './external_texts.ts'
import { ProviderSymbol } from './ProviderSymbol.tsx'

interface ExternalSignInSectionProps {
  readonly hasAgreed: boolean
  readonly isBusy: boolean
  readonly onBusyChanged: (isBusy: boolean) => void
  readonly onFailed: (error: ExternalAuthError) => void
}

/** Who else may vouch for the person. Without anybody there is nothing to see. */
export function ExternalSignInSection({
  hasAgreed,
  isBusy,
  onBusyChanged,
  onFailed,
}: ExternalSignInSectionProps) {
  const title = useTexts().browser.auth.external.sectionTitle
  const providers = useAtomValue(externalAuthCatalogProvider)
  const [coordinator] = useState(() => new ExternalAuthCoordinator({ intent: () => 'login' }))
  useEffect(() => {
    void refreshExternalCatalogIfStale()
    return () => coordinator.dispose()
  }, [coordinator])
  useEffect(() => {
    for (const { entry } of providers) authFlowDiagnostics.buttonShown(entry.providerKey)
  }, [providers])
  if (providers.length === 0) return undefined

  const signIn = async (providerKey: string) => {
    authFlowDiagnostics.buttonTapped(providerKey)
    if (!hasAgreed) {
      await askToAgree()
      return
    }
    onBusyChanged(true)
    await coordinator.start(providerKey)
    onBusyChanged(false)
    const { error } = coordinator.state
    if (error) onFailed(error)
  }
  return (
    <section className={styles.section} data-testid="account-external-section">
      <h2>{title}</h2>
      {providers.map(({ entry: { providerKey } }) => (
        <GlassActionButton
          key={providerKey}
          width="100%"
          height={48}
          cornerRadius={16}
          background={providerKey === 'wechat' ? 'rgb(7 193 96)' : 'var(--strong-action)'}
          contentColour={providerKey === 'wechat' ? '#fff' : 'var(--on-strong-action)'}
          data-testid={`account-external-${providerKey}`}
          onPressed={isBusy ? undefined : () => void signIn(providerKey)}
        >
          <ProviderSymbol providerKey={providerKey} size={22} />
          {labelOf(providerKey)}
        </GlassActionButton>
      ))}
    </section>
  )
}

function labelOf(providerKey: string): string {
  const provider = externalProviderLabel(providerKey)
  return providerKey === 'wechat'
    ? currentTranslations().browser.auth.external.wechatSignIn
    : pair(`${provider}登录`, `Sign in with ${provider}`)
}

async function askToAgree(): Promise<void> {
  await showGlassAlert(
    () => ({
      title: currentTranslations().browser.auth.external.agreementRequired,
      actions: [{ label: currentTranslations().browser.auth.ok, testId: 'external-login-agreement-dismiss' }],
    }),
    { id: 'external-login-agreement-required' },
  )
}
