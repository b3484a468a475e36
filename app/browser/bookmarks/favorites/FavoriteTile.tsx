import { useAtomValue } from 'jotai'
import { Folder } from 'lucide-react'
import { memo } from 'react'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import { readableTitle } from '../../../l10n/writing_direction.ts'
import { siteTitle } from '../../history/site_text.ts'
import { SiteIcon } from '../../site_icons/SiteIcon.tsx'
import { openInNewTab } from '../../workspace/open_in_new_tab.ts'
import { type BookmarkNode, browserBookmarkProvider } from '../bookmarks.ts'
import type { TileLook } from './FavoritesGrid.tsx'
import styles from './FavoriteTile.module.css'
import { foldersFirst } from './folders_first.ts'
import { folderPreviewSlot, iconSize, type Point } from './tile_grid.ts'

interface FavoriteTileProps extends Point {
  readonly node: BookmarkNode
  readonly look: TileLook
  readonly onOpened: (node: BookmarkNode, middle: Point) => void
}

/** A bookmark or a folder at its place. */
export const FavoriteTile = memo(function FavoriteTile({ node, look, x, y, onOpened }: FavoriteTileProps) {
  const { url } = node
  const key = node.kind === 'folder' ? 'home-bookmark-folder-card' : 'home-bookmark-card'
  return (
    <div
      className={styles.tile}
      style={{ translate: `${x}px ${y}px` }}
      data-node={node.id}
      data-kind={node.kind}
      data-look={look}
    >
      <PressableBox
        className={styles.content}
        borderRadius={16}
        aria-label={nameOf(node, useTexts().browser.bookmarks.localFile)}
        data-testid={`${key}-${node.id}`}
        onTap={() => onOpened(node, { x: x + iconSize / 2, y: y + iconSize / 2 })}
        onTapAside={url === undefined ? undefined : () => openInNewTab(url)}
      >
        <TileContent node={node} />
      </PressableBox>
    </div>
  )
})

export function TileContent({ node }: { readonly node: BookmarkNode }) {
  const { folder, localFile } = useTexts().browser.bookmarks
  const name = nameOf(node, localFile)
  return (
    <>
      <span className={styles.icon}>
        {node.url === undefined ? (
          <FolderPreview node={node} />
        ) : (
          <span className={styles.site}>
            <SiteIcon url={node.url} title={node.title} size={iconSize} />
          </span>
        )}
      </span>
      <span className={styles.label} data-folder={folder}>
        <span className={styles.name}>{name}</span>
      </span>
    </>
  )
}

/** The first of what it holds. */
function FolderPreview({ node }: { readonly node: BookmarkNode }) {
  const tree = useAtomValue(browserBookmarkProvider)
  return foldersFirst(tree, node.id)
    .slice(0, 9)
    .map(({ id, url, title }, place) => {
      const { x, y } = folderPreviewSlot(place)
      return (
        <span key={id} className={styles.small} style={{ left: x, top: y }}>
          {url === undefined ? <Folder size={10} /> : <SiteIcon url={url} title={title} size={14} />}
        </span>
      )
    })
}

function nameOf({ title, url = '' }: BookmarkNode, localFile: string): string {
  const { protocol, host } = URL.parse(url) ?? {}
  return readableTitle(title) || (protocol === 'file:' && !host ? localFile : siteTitle('', url))
}
