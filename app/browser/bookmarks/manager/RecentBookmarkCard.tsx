import { NameLines } from '../../../design/lists/NameLines.tsx'
import { WaveBanner } from '../../../design/pieces/WaveBanner.tsx'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import { siteLocation, siteTitle } from '../../history/site_text.ts'
import { SiteIcon } from '../../site_icons/SiteIcon.tsx'
import { openInNewTab } from '../../workspace/open_in_new_tab.ts'
import type { BookmarkRecord } from '../bookmarks.ts'
import styles from './RecentBookmarkCard.module.css'

interface RecentBookmarkCardProps {
  readonly bookmarks: readonly BookmarkRecord[]
  readonly onOpenUrl: (url: string) => void
}

const bands = [
  ['#83dbbf', '#547e96'],
  ['#9a71c9', '#39366f'],
  ['#b47dd4', '#4e528d'],
  ['#73cdbe', '#697896'],
] as const

/** The latest saved pages side by side, each under a band that its address always has. */
export function RecentBookmarkCard({ bookmarks, onOpenUrl }: RecentBookmarkCardProps) {
  return (
    <div className={styles.strip} data-testid="bookmark-recent-card">
      {bookmarks.map(({ id, title, url }) => (
        <PressableBox
          key={id}
          className={styles.card}
          borderRadius={20}
          onTap={() => onOpenUrl(url)}
          onTapAside={() => openInNewTab(url)}
          data-testid={`bookmark-recent-card-${id}`}
        >
          <WaveBanner colours={bandOf(url)} className={styles.band} />
          <span className={styles.page}>
            <SiteIcon url={url} title={title} size={40} />
            <NameLines name={siteTitle(title, url)} detail={siteLocation(url)} className={styles.texts} />
          </span>
        </PressableBox>
      ))}
    </div>
  )
}

function bandOf(url: string) {
  let sum = 0
  for (const letter of url) sum = (sum * 31 + (letter.codePointAt(0) ?? 0)) % 1_000_003
  return bands[sum % bands.length] ?? bands[0]
}
