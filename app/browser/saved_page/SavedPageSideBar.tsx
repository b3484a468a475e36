import { useAtomValue } from 'jotai'
import { Bookmark, Clock, Folder, type LucideIcon } from 'lucide-react'
import { GlassContextMenuTrigger } from '../../design/menus/GlassContextMenuTrigger.tsx'
import { PressableBox } from '../../design/press/PressableBox.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import {
  type BookmarkNode,
  type BookmarkTreeSnapshot,
  browserBookmarkProvider,
  childrenOf,
  folderById,
} from '../bookmarks/bookmarks.ts'
import { takesBookmarks } from '../bookmarks/dragged_bookmark.ts'
import { bookmarkMenuEntries } from '../bookmarks/node_actions.tsx'
import styles from './SavedPageSideBar.module.css'
import { type SavedSegment, savedSegments } from './saved_page_state.ts'

interface SavedPageSideBarProps {
  readonly segment: SavedSegment
  readonly folderId: string | undefined
  readonly onSelectSegment: (index: number) => void
  readonly onSelectFolder: (folderId: string | undefined) => void
}

const icons = { bookmark: Bookmark, history: Clock }

/** The two lists, and all folders as a tree. */
export function SavedPageSideBar({
  segment,
  folderId,
  onSelectSegment,
  onSelectFolder,
}: SavedPageSideBarProps) {
  const texts = useTexts().browser.bookmarks
  const tree = useAtomValue(browserBookmarkProvider)
  const labels = { bookmark: texts.bookmarks, history: texts.history }
  const shownFolderId = segment === 'bookmark' ? folderId : undefined
  return (
    <nav className={styles.sidebar} data-testid="browser-saved-sidebar">
      {savedSegments.map((name, index) => (
        <Row
          key={name}
          icon={icons[name]}
          title={labels[name]}
          inset={12}
          isSelected={name === segment}
          onTap={() => onSelectSegment(index)}
          data-testid={`browser-saved-sidebar-${name}`}
        />
      ))}
      <h2>{texts.folder}</h2>
      <Row
        icon={Folder}
        title={texts.bookmarks}
        inset={12}
        isSelected={segment === 'bookmark' && !folderById(tree, folderId)}
        onTap={() => onSelectFolder(undefined)}
        {...takesBookmarks(undefined)}
        data-testid="browser-saved-sidebar-root"
      />
      <Folders tree={tree} selectedId={shownFolderId} onSelect={onSelectFolder} depth={0} />
    </nav>
  )
}

interface FoldersProps {
  readonly tree: BookmarkTreeSnapshot
  readonly parent?: BookmarkNode
  readonly selectedId: string | undefined
  readonly onSelect: (folderId: string) => void
  readonly depth: number
}

function Folders({ parent, depth, ...rest }: FoldersProps) {
  const { tree, selectedId, onSelect } = rest
  const folders = childrenOf(tree, parent?.id).filter(({ kind }) => kind === 'folder')
  return folders.map((folder) => (
    <div key={folder.id}>
      <GlassContextMenuTrigger entries={() => bookmarkMenuEntries(folder)}>
        <Row
          icon={Folder}
          title={folder.title}
          inset={depth * 12 + 8}
          isSelected={folder.id === selectedId}
          onTap={() => onSelect(folder.id)}
          {...takesBookmarks(folder.id)}
          data-testid={`browser-saved-sidebar-folder-${folder.id}`}
        />
      </GlassContextMenuTrigger>
      <Folders {...rest} parent={folder} depth={depth + 1} />
    </div>
  ))
}

interface RowProps extends ReturnType<typeof takesBookmarks> {
  readonly icon: LucideIcon
  readonly title: string
  readonly inset: number
  readonly isSelected: boolean
  readonly onTap: () => void
  readonly 'data-testid': string
}

function Row({ icon: Icon, title, inset, isSelected, ...rest }: RowProps) {
  return (
    <PressableBox
      {...rest}
      className={styles.row}
      borderRadius={10}
      style={{ paddingLeft: inset }}
      aria-current={isSelected ? 'page' : undefined}
    >
      <Icon aria-hidden size={18} />
      <span>{title}</span>
    </PressableBox>
  )
}
