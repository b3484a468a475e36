import { useAtomValue } from 'jotai'
import type { ReactNode } from 'react'
import { browserBookmarkProvider } from '../../browser/bookmarks/bookmarks.ts'
import { openBookmarksPage } from '../../browser/saved_page/saved_page.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { desktopLayoutProvider } from '../../webview/user_agent/user_agent.ts'
import styles from './AccountOverviewPage.module.css'
import { AccountOverviewTile } from './AccountOverviewTile.tsx'
import { AccountPassCard } from './AccountPassCard.tsx'
import { BookmarksPicture } from './BookmarksPicture.tsx'

interface AccountOverviewPageProps {
  readonly onOpenSecurity: () => void
  /** Something else takes the place of the page. */
  readonly onLeave: () => void
  /** What the account is good for, on its pass. */
  readonly services: ReactNode
}

export function AccountOverviewPage({ onOpenSecurity, onLeave, services }: AccountOverviewPageProps) {
  return (
    <div className={styles.page} data-testid="browser-account-overview-page">
      <AccountPassCard onOpenSecurity={onOpenSecurity}>{services}</AccountPassCard>
      <div className={styles.tiles}>
        <BookmarksTile onLeave={onLeave} />
      </div>
    </div>
  )
}

function BookmarksTile({ onLeave }: Pick<AccountOverviewPageProps, 'onLeave'>) {
  const texts = useTexts().browser.account.dashboard
  const { bookmarks, phase } = useAtomValue(browserBookmarkProvider)
  const open = () => {
    // There they open in a tab, which the panel would hide.
    if (store.get(desktopLayoutProvider)) onLeave()
    void openBookmarksPage()
  }
  return (
    <AccountOverviewTile
      title={texts.bookmarks}
      phase={phase}
      count={bookmarks.length}
      countText={texts.bookmarkCount}
      emptyHint={texts.bookmarksEmpty}
      picture={<BookmarksPicture />}
      onTap={open}
      data-testid="browser-account-bookmarks-tile"
    />
  )
}
