import { Ellipsis } from 'lucide-react'
import type { CSSProperties } from 'react'
import type { DownloadItem } from '../../../protocol/downloads.ts'
import { CircleIconButton } from '../../design/buttons/CircleIconButton.tsx'
import { PageListRow } from '../../design/lists/PageListRow.tsx'
import { GlassMenuButton } from '../../design/menus/GlassMenuButton.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import { DownloadKindTile } from './DownloadKindTile.tsx'
import styles from './DownloadRow.module.css'
import {
  activeDownloadStatusText,
  downloadFailureText,
  downloadHostLabel,
  downloadProgressFraction,
  endedDownloadText,
  isActive,
} from './download_texts.ts'
import { actionsOf, menuOf, runDownloadItemAction } from './item_actions.ts'

interface DownloadRowProps {
  readonly item: DownloadItem
  readonly isCompact: boolean
}

export function DownloadRow({ item, isCompact }: DownloadRowProps) {
  const texts = useTexts().browser.downloadManager
  if (isActive(item)) return <ActiveDownloadRow item={item} />
  const { id, state, url } = item
  return (
    <PageListRow
      data-testid={`browser-download-history-${id}`}
      isCompact={isCompact}
      leading={<DownloadKindTile item={item} size={isCompact ? 36 : 48} />}
      isFile
      title={item.fileName.trim() || downloadHostLabel(url)}
      subtitle={
        <>
          {endedDownloadText(item)}
          {state === 'failed' && <span className={styles.reason}>{downloadFailureText(item.error)}</span>}
        </>
      }
      onTap={() => void runDownloadItemAction(item, state === 'completed' ? 'open' : 'retry')}
      trailing={
        <span className={styles.more}>
          <GlassMenuButton
            icon={Ellipsis}
            label={texts.actions.more}
            buttonAnchor="bottomRight"
            menuAnchor="topRight"
            entries={menuOf(item)}
            data-testid={`browser-download-actions-${id}`}
          />
        </span>
      }
    />
  )
}

/** One that is on its way, or waits. */
function ActiveDownloadRow({ item }: { readonly item: DownloadItem }) {
  const { id, fileName, state, url } = item
  const progress = downloadProgressFraction(item)
  return (
    <div className={styles.row} data-testid={`browser-download-active-${id}`}>
      <DownloadKindTile item={item} size={48} />
      <div className={styles.texts}>
        <span className={styles.name}>{fileName}</span>
        <span className={styles.status}>
          {`${activeDownloadStatusText(item)}  •  ${downloadHostLabel(url)}`}
        </span>
        <span
          role="progressbar"
          aria-label={fileName}
          aria-valuenow={progress && Math.round(progress * 100)}
          className={styles.track}
          data-paused={state === 'paused' || undefined}
          data-unknown={progress === undefined || undefined}
          style={{ '--progress': progress ?? 0.3 } as CSSProperties}
        />
      </div>
      {actionsOf(item).map(({ name, label, icon, run }) => (
        <CircleIconButton
          key={name}
          icon={icon}
          size={40}
          iconSize={17}
          glassStyle
          tooltip={label}
          data-testid={`browser-download-${name}-${id}`}
          onPressed={() => void run()}
        />
      ))}
    </div>
  )
}
