import { useAtomValue } from 'jotai'
import type { ReactNode } from 'react'
import { aiAgentAvailable } from '../../ai/switch/ai_switch.ts'
import { browserBookmarkProvider } from '../../browser/bookmarks/bookmarks.ts'
import { openBookmarksPage } from '../../browser/saved_page/saved_page.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import { openLearningHome } from '../../learning/home/open_learning_home.tsx'
import { notebookListProvider } from '../../learning/learning_reads.ts'
import { store } from '../../platform/store.ts'
import { desktopLayoutProvider } from '../../webview/user_agent/user_agent.ts'
import styles from './AccountOverviewPage.module.css'
import { AccountOverviewTile } from './AccountOverviewTile.tsx'
import { AccountPassCard } from './AccountPassCard.tsx'
import { BookmarksPicture } from './BookmarksPicture.tsx'
import { NotebookPicture } from './NotebookPicture.tsx'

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
        {useAtomValue(aiAgentAvailable) && <NotebooksTile />}
        <BookmarksTile onLeave={onLeave} />
      </div>
    </div>
  )
}

/** They are on this device, with an account or without. */
function NotebooksTile() {
  const texts = useTexts().browser.account.dashboard
  const { value: notebooks, error } = useAtomValue(notebookListProvider)
  return (
    <AccountOverviewTile
      title={texts.notebooks}
      phase={notebooks ? 'loaded' : error === undefined ? 'loading' : 'failed'}
      count={notebooks?.length ?? 0}
      countText={texts.notebookCount}
      emptyHint={texts.notebooksEmpty}
      picture={<NotebookPicture />}
      onTap={() => void openLearningHome()}
      data-testid="browser-account-notebooks-tile"
    />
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
