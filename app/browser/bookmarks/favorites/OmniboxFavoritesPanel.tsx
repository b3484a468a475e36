import { useAtomValue } from 'jotai'
import { Bookmark, ChevronRight, CircleAlert, Search } from 'lucide-react'
import { useState } from 'react'
import { RowsToCome } from '../../../design/motion/components/RowsToCome.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import type { BeforeTypingProps } from '../../omnibox/omnibox_door.ts'
import { type OpeningPlace, placeOfPress } from '../../omnibox/opening_place.ts'
import { openBookmarksPage } from '../../saved_page/open_saved_page.tsx'
import { type BookmarkNode, browserBookmarkProvider, childrenOf } from '../bookmarks.ts'
import { TileContent } from './FavoriteTile.tsx'
import styles from './OmniboxFavoritesPanel.module.css'

/** A few rows. There may be thousands. */
const firstTiles = 40

/** The bookmarks at the top of the tree, one press away from every address field. */
export function OmniboxFavoritesPanel({ editor, isCompact }: BeforeTypingProps) {
  const { bookmarkHome: texts, omnibox } = useTexts().browser
  const tree = useAtomValue(browserBookmarkProvider)
  const nodes = childrenOf(tree, undefined).filter(({ kind, url }) => kind === 'folder' || url)
  const [builtCount, setBuiltCount] = useState(firstTiles)
  const showPage = (folderId?: string) => {
    editor.leave()
    void openBookmarksPage(folderId)
  }
  const open = ({ id, url }: BookmarkNode, place: OpeningPlace) => {
    if (url === undefined) showPage(id)
    else editor.choose(url, 'address', place)
  }
  const notices = {
    loading: { icon: Search, text: omnibox.loading },
    failed: { icon: CircleAlert, text: omnibox.loadFailed },
    loaded: { icon: Bookmark, text: texts.emptyFavorites },
  }
  const { icon: Icon, text } = notices[tree.phase]
  return (
    <section
      aria-label={texts.favorites}
      className={styles.panel}
      data-compact={isCompact}
      onMouseDown={(event) => event.preventDefault()}
    >
      <header className={styles.header}>
        <Bookmark size={20} aria-hidden />
        <h2>{texts.favorites}</h2>
        <button type="button" tabIndex={-1} onClick={() => showPage()}>
          {texts.showAll} <ChevronRight size={14} aria-hidden />
        </button>
      </header>
      {nodes.length === 0 && (
        <p role="status" className={styles.notice}>
          <Icon size={18} aria-hidden /> {text}
        </p>
      )}
      <div>
        <div className={styles.grid}>
          {nodes.slice(0, builtCount).map((node) => (
            <button
              key={node.id}
              type="button"
              tabIndex={-1}
              className={styles.tile}
              data-testid={`omnibox-favorite-${node.url === undefined ? 'folder-' : ''}${node.id}`}
              onClick={(event) => open(node, placeOfPress(event))}
              onAuxClick={(event) => event.button === 1 && open(node, placeOfPress(event))}
            >
              <TileContent node={node} />
            </button>
          ))}
        </div>
        {nodes.length > builtCount && (
          <RowsToCome builtCount={builtCount} count={nodes.length} onNear={setBuiltCount} />
        )}
      </div>
    </section>
  )
}
