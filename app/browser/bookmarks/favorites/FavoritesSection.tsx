import { useAtomValue } from 'jotai'
import { Bookmark, ChevronLeft } from 'lucide-react'
import { useRef, useState } from 'react'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { easeOut, playAnimation } from '../../../design/motion/motion.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import { openAddress } from '../../omnibox/open_address.ts'
import { SectionTitle } from '../../start_page/section_parts.tsx'
import { findTab } from '../../tabs/open_tabs.ts'
import { usePageState } from '../../tabs/page_memory.ts'
import {
  type BookmarkNode,
  type BookmarkTreeSnapshot,
  browserBookmarkProvider,
  folderById,
} from '../bookmarks.ts'
import { promptName } from '../node_actions.tsx'
import { FavoritesGrid } from './FavoritesGrid.tsx'
import styles from './FavoritesSection.module.css'
import { foldersFirst } from './folders_first.ts'
import type { Point } from './tile_grid.ts'
import { latestColumns } from './use_measured_grid.ts'

const collapsedRows = 3
const noFolders: ReadonlySet<string | undefined> = new Set()

/** One folder of bookmarks at a time, from the top: folders first. */
export function FavoritesSection({ tabId }: { readonly tabId: string }) {
  const { bookmarkHome: texts, bookmarks: bookmarkTexts } = useTexts().browser
  const tree = useAtomValue(browserBookmarkProvider)
  const [chosenId, setChosenId] = usePageState<string | undefined>(tabId, 'favorites folder', undefined)
  // A folder that was deleted leaves its place to the top.
  const folder = folderById(tree, chosenId)
  const [expandedFolders, setExpandedFolders] = usePageState(tabId, 'whole favorites', noFolders)
  const [entrance, setEntrance] = useState<Point>()
  const [columns, setColumns] = useState(latestColumns)
  const [isLeaving, setLeaving] = useState(false)
  const body = useRef<HTMLDivElement>(null)

  const nodes = foldersFirst(tree, folder?.id)
  const isExpanded = expandedFolders.has(folder?.id)
  const setExpanded = (isOn: boolean) => {
    const others = [...expandedFolders].filter((id) => id !== folder?.id)
    setExpandedFolders(new Set(isOn ? [...others, folder?.id] : others))
  }

  const enter = async (id: string | undefined, from: Point = { x: 32, y: -24 }) => {
    if (isLeaving || !body.current) return
    setLeaving(true)
    const timing = { durationMs: 90, curve: easeOut }
    await playAnimation(body.current, { opacity: [1, 0] }, timing)
    setEntrance(from)
    setChosenId(id)
    setLeaving(false)
  }
  const open = (node: BookmarkNode, from: Point) => {
    const tab = findTab(tabId)
    if (node.url === undefined) void enter(node.id, from)
    else if (tab) openAddress(tab, { url: node.url })
  }

  return (
    <section aria-label={texts.favorites} data-testid="home-favorites">
      <header className={styles.header}>
        {folder && (
          <GlassActionButton
            icon={ChevronLeft}
            height={36}
            width={36}
            cornerRadius={18}
            background="transparent"
            aria-label={bookmarkTexts.goUp}
            data-testid="home-favorites-folder-back"
            onPressed={() => void enter(folder.parentId)}
          />
        )}
        <div key={folder?.id} className={styles.titles} data-changed={entrance !== undefined}>
          {folder ? (
            <>
              <small>{texts.favorites}</small>
              <button
                type="button"
                aria-label={`${bookmarkTexts.renameFolder}: ${folder.title}`}
                data-testid="home-favorites-folder-rename"
                onClick={() => void promptName(folder)}
              >
                {folder.title}
              </button>
            </>
          ) : (
            <SectionTitle icon={Bookmark} title={texts.favorites} />
          )}
        </div>
        {nodes.length > columns * collapsedRows && (
          <button
            type="button"
            className={styles.toggle}
            data-testid="home-favorites-toggle"
            onClick={() => setExpanded(!isExpanded)}
          >
            <span>{isExpanded ? texts.collapse : texts.showMore}</span>
          </button>
        )}
      </header>
      <div ref={body} inert={isLeaving}>
        {nodes.length > 0 ? (
          <FavoritesGrid
            key={folder?.id}
            nodes={nodes}
            rows={isExpanded ? Infinity : collapsedRows}
            entrance={entrance}
            onColumns={setColumns}
            onOpened={open}
            onLifted={() => setExpanded(true)}
          />
        ) : (
          <Notice tree={tree} isFolder={folder !== undefined} />
        )}
      </div>
    </section>
  )
}

function Notice({ tree, isFolder }: { readonly tree: BookmarkTreeSnapshot; readonly isFolder: boolean }) {
  const { bookmarkHome, bookmarks } = useTexts().browser
  if (tree.phase === 'loading') return <p className={styles.notice} aria-busy />
  const isFailed = tree.phase === 'failed'
  const empty = isFolder ? bookmarks.emptyFolder : bookmarkHome.emptyFavorites
  return (
    <p className={styles.notice} data-testid={`home-bookmark-${isFailed ? 'error' : 'empty'}-state`}>
      {isFailed ? bookmarkHome.favoritesLoadFailed : empty}
    </p>
  )
}
