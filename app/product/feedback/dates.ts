import { appLocaleProvider } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'

export function dateText(date: Date): string {
  return date.toLocaleDateString(store.get(appLocaleProvider), { dateStyle: 'medium' })
}

export function timeText(date: Date): string {
  const time = date.toLocaleTimeString(store.get(appLocaleProvider), {
    hour: '2-digit',
    minute: '2-digit',
    hour12: false,
  })
  return `${dateText(date)} ${time}`
}
