import { dateFormat } from '../../l10n/date_format.ts'
import type { AppLocale, Texts } from '../../l10n/l10n.ts'
import type { TabConnectionSecurity } from '../tabs/tab_security.ts'

type PopupTexts = Texts['browser']['pageMenu']['popup']

interface ConnectionRow {
  readonly title: string
  readonly value?: string | undefined
  readonly key?: string
}

export function connectionRows(
  { uri, secureContext, certificate }: TabConnectionSecurity,
  texts: PopupTexts,
  locale: AppLocale,
): readonly ConnectionRow[] {
  const moments = dateFormat(locale, { dateStyle: 'long', timeStyle: 'short' })
  const momentText = (moment: Date | undefined) => moment && moments.format(moment)
  const isHttps = uri?.protocol === 'https:'
  const known = certificate.status === 'fulfilled' ? certificate.value : undefined
  const isSecure = secureContext.status === 'fulfilled' ? secureContext.value : undefined
  const ofHttps = {
    true: texts.secureContext,
    false: texts.insecureContext,
    undefined: texts.securityUnavailable,
  }
  const details = [
    { title: texts.issuedTo, value: known?.issuedTo?.CName },
    { title: texts.issuedBy, value: known?.issuedBy?.CName },
    { title: texts.validFrom, value: momentText(known?.validNotBeforeDate) },
    { title: texts.validUntil, value: momentText(known?.validNotAfterDate) },
  ]
  return [
    {
      title: texts.scheme,
      value: uri?.protocol.slice(0, -1) || texts.unavailable,
      key: 'browser-connection-security-scheme',
    },
    { title: texts.host, value: uri?.hostname || texts.unavailable, key: 'browser-connection-security-host' },
    {
      title: texts.securityStatus,
      value: isHttps ? ofHttps[`${isSecure}`] : texts.noHttps,
      key: 'browser-connection-security-verification',
    },
    ...(isHttps && !known ? [{ title: texts.certificateUnavailable }] : []),
    ...details.filter(({ value }) => value),
  ]
}
