import { dateFormat } from '../../l10n/date_format.ts'
import { appLocaleProvider } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'

export function dateText(date: Date): string {
  return dateFormat(store.get(appLocaleProvider), { dateStyle: 'medium' }).format(date)
}

export function timeText(date: Date): string {
  const time = dateFormat(store.get(appLocaleProvider), { hour: '2-digit', minute: '2-digit', hour12: false })
  return `${dateText(date)} ${time.format(date)}`
}
