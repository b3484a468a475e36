import { useAtomValue } from 'jotai'
import { X } from 'lucide-react'
import { useDeferredValue, useMemo } from 'react'
import { SearchablePageShell } from '../../design/bars/SearchablePageShell.tsx'
import { CircleIconButton } from '../../design/buttons/CircleIconButton.tsx'
import { usePagePosition } from '../../design/controls/page_position.ts'
import { SegmentedPager } from '../../design/controls/SegmentedPager.tsx'
import { easeOutCubic } from '../../design/motion/motion.ts'
import { useValueAtRest } from '../../design/use_value_at_rest.ts'
import { useWidthOf } from '../../design/use_width_of.ts'
import { useTexts } from '../../l10n/l10n.ts'
import { BookmarkManagerPage } from '../bookmarks/manager/BookmarkManagerPage.tsx'
import { HistoryPage } from '../history/HistoryPage.tsx'
import styles from './SavedPage.module.css'
import { SavedPageSideBar } from './SavedPageSideBar.tsx'
import { type SavedPageState, savedSegments } from './saved_page_state.ts'

interface SavedPageProps {
  readonly state: SavedPageState
  readonly isOnCard?: boolean
  readonly onOpenUrl: (url: string) => void
  readonly onClose: () => void
}

const wideFrom = 840
const pageChange = { durationMs: 360, curve: easeOutCubic }

/** Bookmarks and history behind one switch. */
export function SavedPage({ state, isOnCard = false, onOpenUrl, onClose }: SavedPageProps) {
  const texts = useTexts().browser
  // The list in which somebody types comes before its card, which mostly isn't even seen.
  const { segment, folderId, query } = useValueAtRest(useAtomValue(state.provider), isOnCard)
  const [box, isWide] = useWidthOf(wideFrom)
  const index = savedSegments.indexOf(segment)
  const position = usePagePosition(index)
  const choose = (chosen: number) => state.showSegment(savedSegments[chosen] ?? 'bookmark')
  const names = { bookmark: texts.bookmarks.bookmarks, history: texts.bookmarks.history }
  // A letter that is typed into one list changes nothing in the other.
  const bookmarkQuery = segment === 'bookmark' ? query : undefined
  const bookmarkPage = useMemo(
    () => (
      <BookmarkManagerPage
        folderId={folderId}
        onFolderSelected={(id) => state.showFolder(id)}
        place={state.places.bookmark}
        query={bookmarkQuery}
        onQueryChanged={(text) => state.search(text)}
        {...{ isWide, isOnCard, onOpenUrl }}
      />
    ),
    [folderId, bookmarkQuery, state, isWide, isOnCard, onOpenUrl],
  )
  const historyQuery = segment === 'history' ? query : undefined
  const historyPage = useMemo(
    () => (
      <HistoryPage
        list={state.history}
        place={state.places.history}
        query={historyQuery}
        onQueryChanged={(text) => state.search(text)}
        {...{ isWide, isOnCard, onOpenUrl }}
      />
    ),
    [historyQuery, state, isWide, isOnCard, onOpenUrl],
  )
  const pages = { bookmark: bookmarkPage, history: historyPage }
  // The list in front has its frame first.
  const hasOthers = useDeferredValue(true, false)
  const pager = isOnCard ? (
    pages[segment]
  ) : (
    <SegmentedPager
      selectedIndex={index}
      onChanged={choose}
      position={position}
      transition={pageChange}
      pages={savedSegments.map((name) => ({
        key: `browser-bookmark-segment-${name}`,
        content: (hasOthers || name === segment) && pages[name],
      }))}
    />
  )
  return (
    <div ref={box} className={styles.page}>
      {isWide ? (
        <div className={styles.wide} data-testid="browser-saved-desktop-layout">
          <SavedPageSideBar
            segment={segment}
            folderId={folderId}
            onSelectSegment={choose}
            onSelectFolder={(id) => state.showFolder(id)}
          />
          <div className={styles.column}>
            <header className={styles.head}>
              <h1>{names[segment]}</h1>
              <CircleIconButton
                icon={X}
                size={40}
                background="transparent"
                tooltip={texts.bookmarks.cancel}
                data-testid="browser-saved-page-close"
                onPressed={onClose}
              />
            </header>
            <div className={styles.lists}>{pager}</div>
          </div>
        </div>
      ) : (
        <SearchablePageShell
          pageId="browser-saved"
          items={[
            { label: names.bookmark, key: 'browser-saved-tab-bookmarks' },
            { label: names.history, key: 'browser-saved-tab-history' },
          ]}
          selectedIndex={index}
          onSelected={choose}
          position={position}
          close={{ label: texts.bookmarks.goUp, key: 'browser-saved-page-close', onPressed: onClose }}
          search={{
            text: query,
            onChanged: (text) => state.search(text),
            placeholder: segment === 'history' ? texts.history.search : texts.bookmarks.search,
            identity: segment,
          }}
        >
          {pager}
        </SearchablePageShell>
      )}
    </div>
  )
}
