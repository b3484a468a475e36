import { useAtomValue } from 'jotai'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import type { LibraryEntry } from '../library/library_entries.ts'
import { comingFromLibraryProvider, installFromLibrary } from '../library/restore_extensions.ts'
import styles from './AttentionNotice.module.css'

interface AttentionNoticeProps {
  readonly entries: readonly LibraryEntry[]
  readonly onView: () => void
}

/** Extensions of the account that could not be brought to this device. */
export function AttentionNotice({ entries, onView }: AttentionNoticeProps) {
  const texts = useTexts().browser.extensions
  const coming = useAtomValue(comingFromLibraryProvider)
  const areComing = entries.every(({ record }) => coming.has(record.id))
  return (
    <div className={styles.notice} data-testid="browser-extension-attention">
      <p>{texts.pendingCount({ count: entries.length })}</p>
      <div>
        <GlassActionButton
          label={texts.viewLibrary}
          height={34}
          data-testid="browser-extension-attention-view"
          onPressed={onView}
        />
        <GlassActionButton
          label={texts.retryAll}
          height={34}
          data-testid="browser-extension-attention-retry"
          onPressed={areComing ? undefined : () => void installFromLibrary(entries)}
        />
      </div>
    </div>
  )
}
