import { useAtomValue } from 'jotai'
import { pair } from '../l10n/l10n.ts'
import { disabledDomainsProvider } from './sync_sources.ts'

/** For whoever clears the history: it goes on the other devices as well. */
export function SyncedHistoryNote({ className = '' }: { readonly className?: string | undefined }) {
  const disabled = useAtomValue(disabledDomainsProvider).value
  if (!disabled || disabled.has('history')) return undefined
  return (
    <p className={className} data-testid="synced-history-note">
      {pair(
        '浏览历史已开启云同步：其他设备上的这些记录也会被清除。',
        'Your history is synced: it is cleared on your other devices too.',
      )}
    </p>
  )
}
