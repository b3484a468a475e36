import { currentTranslations } from '../../l10n/l10n.ts'
import type { ExternalAuthError } from './external_auth.ts'

export function describeExternalAuthFailure(error: ExternalAuthError): string {
  const { errors, browser } = currentTranslations()
  const texts = browser.auth.external
  switch (error) {
    case 'systemAccountSignedOut':
      return texts.systemAccountSignedOut
    case 'networkFailure':
      return errors.common.network
    case 'unavailable':
      return texts.unavailable
    case 'associationConflict':
      return errors.externalAuth.identityConflict
    case 'accountLinkRejected':
      return texts.associationRejected
    default:
      return texts.failed
  }
}

export function externalProviderLabel(providerKey: string): string {
  const { apple, huawei, wechat } = currentTranslations().browser.account.bindings
  return { apple, huawei, wechat }[providerKey] ?? providerKey
}
