import type { CSSProperties } from 'react'
import type { DownloadItem } from '../../../protocol/downloads.ts'
import styles from './DownloadKindTile.module.css'
import { classifyDownloadFile } from './download_kinds.ts'

export function DownloadKindTile({ item, size }: { readonly item: DownloadItem; readonly size: number }) {
  const { colour, icon: Icon } = classifyDownloadFile(item)
  return (
    <span
      aria-hidden
      className={styles.tile}
      style={{ '--colour': colour, width: size, height: size } as CSSProperties}
    >
      <Icon size={size * 0.6} />
    </span>
  )
}
