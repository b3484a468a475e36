import { ChevronLeft, ChevronRight, House } from 'lucide-react'
import { useState } from 'react'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { QuestionSheet } from '../../../design/form/QuestionSheet.tsx'
import { NameLines } from '../../../design/lists/NameLines.tsx'
import { useDismissEnclosingSheet } from '../../../design/overlays/sheet_scope.ts'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import { siteLocation } from '../../history/site_text.ts'
import { type BookmarkNode, normalizeFolderId } from '../bookmarks.ts'
import styles from './MoveToFolderSheet.module.css'
import { NodeBadge } from './NodeBadge.tsx'

export interface MoveTarget {
  /** None for the top. */
  readonly folderId: string | undefined
}

interface MoveToFolderSheetProps {
  readonly node: BookmarkNode
  /** Where it may go. */
  readonly folders: readonly BookmarkNode[]
  readonly pathOf: (folder: BookmarkNode) => string
}

/** Goes through the folders one level at a time, from the one that holds the node. */
export function MoveToFolderSheet({ node, folders, pathOf }: MoveToFolderSheetProps) {
  const texts = useTexts().browser.bookmarks
  const dismiss = useDismissEnclosingSheet()
  const start = normalizeFolderId(node.parentId)
  const [folderId, browse] = useState(start)
  const folder = folders.find(({ id }) => id === folderId)
  const childrenOf = (id: string | undefined) =>
    folders.filter(({ parentId }) => normalizeFolderId(parentId) === id)
  const children = childrenOf(folderId)
  const path = folder ? `${texts.all} / ${pathOf(folder)}` : texts.all
  return (
    <QuestionSheet
      title={texts.moveTo}
      confirmLabel={texts.moveHere}
      onConfirm={folderId === start ? undefined : () => void dismiss({ folderId } satisfies MoveTarget)}
      cancelKey="bookmark-move-cancel"
      confirmKey="bookmark-move-confirm"
      className={styles.sheet}
      data-testid="bookmark-move-sheet"
    >
      <div className={styles.node}>
        <NodeBadge node={node} size={40} />
        <NameLines
          name={node.title || node.url}
          detail={node.url === undefined ? texts.folder : siteLocation(node.url)}
        />
      </div>
      <nav className={styles.way}>
        <GlassActionButton
          icon={ChevronLeft}
          label={texts.goUp}
          height={38}
          data-testid="bookmark-move-up"
          onPressed={folder && (() => browse(normalizeFolderId(folder.parentId)))}
        />
        <span className={styles.path} title={path} data-testid="bookmark-move-path">
          {path}
        </span>
        <GlassActionButton
          icon={House}
          iconSize={16}
          label={texts.all}
          height={38}
          data-testid="bookmark-move-target-root"
          onPressed={folder && (() => browse(undefined))}
        />
      </nav>
      <div className={styles.folders} data-testid="bookmark-move-target-list">
        {children.map(({ id, title }) => (
          <PressableBox
            key={id}
            className={styles.folder}
            borderRadius={14}
            onTap={() => browse(id)}
            data-testid={`bookmark-move-target-${id}`}
          >
            <NodeBadge size={34} />
            <span className={styles.folderName}>{title}</span>
            <span className={styles.count}>{childrenOf(id).length || undefined}</span>
            <ChevronRight aria-hidden size={18} />
          </PressableBox>
        ))}
        {children.length === 0 && <p>{texts.emptyMoveFolder}</p>}
      </div>
    </QuestionSheet>
  )
}
