import { useAtomValue } from 'jotai'
import {
  Bookmark,
  BookmarkCheck,
  ChevronDown,
  ChevronLeft,
  Ellipsis,
  List,
  Search,
  TextSelect,
  Type,
} from 'lucide-react'
import { CircleIconButton } from '../../../design/buttons/CircleIconButton.tsx'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { GlassMenuButton } from '../../../design/menus/GlassMenuButton.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import styles from './ReaderTopBar.module.css'
import type { ReaderSession } from './reader_session.ts'
import { openArticleSearch, openReaderContents, openReadingSettings } from './reader_sheets.tsx'

export function ReaderTopBar({ session }: { readonly session: ReaderSession }) {
  const texts = useTexts().browser.reader
  const { hasWholeBar, isLeaving, isSelecting } = useAtomValue(session.stateProvider)
  const { bookmarks } = useAtomValue(session.recordProvider)
  const leave = () => void session.exit()
  if (!hasWholeBar) {
    return (
      <div className={styles.bar} data-small>
        <GlassActionButton
          icon={ChevronDown}
          label={texts.close}
          height={36}
          cornerRadius={18}
          data-testid="reader-close"
          onPressed={leave}
        />
      </div>
    )
  }
  const isMarked = bookmarks.some((entry) => session.isInSight(entry))
  return (
    <div className={styles.bar}>
      <CircleIconButton
        icon={ChevronLeft}
        tooltip={texts.close}
        size={32}
        iconSize={22}
        preventFocusOnPress
        data-testid="reader-close"
        onPressed={isLeaving ? undefined : leave}
      />
      <h1 className={styles.title}>{session.article.article.title}</h1>
      <CircleIconButton
        icon={isMarked ? BookmarkCheck : Bookmark}
        tooltip={isMarked ? texts.removeBookmark : texts.bookmark}
        size={32}
        iconSize={18}
        className={isMarked ? styles.marked : ''}
        preventFocusOnPress
        data-testid="reader-bookmark"
        onPressed={() => void session.toggleBookmark()}
      />
      <GlassMenuButton
        buttonAnchor="bottomRight"
        triggerBuilder={(open) => (
          <CircleIconButton
            icon={Ellipsis}
            tooltip={texts.title}
            size={32}
            iconSize={18}
            preventFocusOnPress
            data-testid="reader-more"
            onPressed={open}
          />
        )}
        entries={[
          { id: 'reader-settings', title: texts.settings, icon: Type, onSelected: openReadingSettings },
          {
            id: 'reader-outline',
            title: texts.outline,
            icon: List,
            onSelected: () => openReaderContents(session),
          },
          {
            id: 'reader-search',
            title: texts.search,
            icon: Search,
            onSelected: () => openArticleSearch(session),
          },
          {
            id: 'reader-select',
            title: isSelecting ? texts.done : texts.selectText,
            icon: TextSelect,
            onSelected: () => session.update({ isSelecting: !isSelecting }),
          },
        ]}
      />
    </div>
  )
}
