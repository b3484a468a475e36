import type { CSSProperties } from 'react'
import { downloadFileExtension } from '../../../protocol/download_kind.ts'
import type { DownloadItem, DownloadSummary } from '../../../protocol/downloads.ts'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { FileName } from '../../design/lists/FileName.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import styles from './DownloadSummary.module.css'
import { classifyDownloadFile, downloadFileKinds } from './download_kinds.ts'
import { formatDownloadSize } from './download_sizes.ts'
import { runDownloadItemAction } from './item_actions.ts'

/** How much room the finished files take, by kind. */
export function DownloadUsageCard({ summary }: { readonly summary: DownloadSummary }) {
  const texts = useTexts().browser.downloadManager
  const sums = downloadFileKinds
    .map((kind) => ({ ...kind, bytes: summary.kinds.find((each) => each.kind === kind.name)?.bytes ?? 0 }))
    .filter(({ bytes }) => bytes > 0)
  const total = sums.reduce((sum, { bytes }) => sum + bytes, 0)
  return (
    <div className={styles.usage}>
      <div className={styles.total}>
        {texts.usage}
        <strong>{formatDownloadSize(total)}</strong>
      </div>
      <div>
        <div aria-hidden className={styles.bar}>
          {sums.map(({ name, colour, bytes }) => (
            <span key={name} style={{ flexGrow: bytes, background: colour }} />
          ))}
        </div>
        <ul className={styles.legend}>
          {sums.map(({ name, text, colour }) => (
            <li key={name} style={{ '--colour': colour } as CSSProperties}>
              {texts.categories[text]}
            </li>
          ))}
        </ul>
      </div>
    </div>
  )
}

/** The file that came last, ready to be opened. */
export function RecentDownloadCard({ item }: { readonly item: DownloadItem }) {
  const { actions } = useTexts().browser.downloadManager
  const { name, colour, icon: Icon } = classifyDownloadFile(item)
  const badge = downloadFileExtension(item).replaceAll('.', '').toUpperCase()
  return (
    <div
      className={styles.recent}
      style={{ '--colour': colour } as CSSProperties}
      data-testid={`browser-download-recent-${item.id}`}
    >
      <span aria-hidden className={styles.picture}>
        {badge.length > 0 && badge.length <= 17 && <span className={styles.badge}>{badge}</span>}
        <Icon size={42} />
      </span>
      <span className={styles.texts}>
        <span className={styles.name}>
          <FileName name={item.fileName} />
        </span>
        {formatDownloadSize(item.totalBytes ?? item.receivedBytes)}
      </span>
      <GlassActionButton
        label={name === 'application' ? actions.install : actions.open}
        height={36}
        onPressed={() => void runDownloadItemAction(item, 'open')}
      />
    </div>
  )
}
