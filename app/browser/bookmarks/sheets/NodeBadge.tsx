import { Folder } from 'lucide-react'
import { SiteIcon } from '../../site_icons/SiteIcon.tsx'
import type { BookmarkNode } from '../bookmarks.ts'
import styles from './NodeBadge.module.css'

/** The icon of the saved page, or a folder. */
export function NodeBadge({
  node,
  size,
}: {
  readonly node?: BookmarkNode | undefined
  readonly size: number
}) {
  if (node?.url !== undefined) return <SiteIcon url={node.url} title={node.title} size={size} />
  return (
    <span aria-hidden className={styles.badge} style={{ width: size, height: size, borderRadius: size / 3 }}>
      <Folder size={size * 0.52} fill="currentColor" />
    </span>
  )
}
