import type { Texts } from '../../l10n/l10n.ts'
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
): readonly ConnectionRow[] {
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
    { title: texts.validFrom, value: known?.validNotBeforeDate && localIsoText(known.validNotBeforeDate) },
    { title: texts.validUntil, value: known?.validNotAfterDate && localIsoText(known.validNotAfterDate) },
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

/** As in a log, but on this device's clock: 2026-02-03T04:05:06.007. */
function localIsoText(moment: Date): string {
  const local = new Date(moment.getTime() - moment.getTimezoneOffset() * 60_000)
  return local.toISOString().slice(0, -1)
}
