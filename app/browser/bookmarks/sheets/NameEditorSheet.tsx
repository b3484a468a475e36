import { TitleEditorSheet } from '../../../design/form/TitleEditorSheet.tsx'
import { type Texts, useTexts } from '../../../l10n/l10n.ts'
import type { BookmarkNode } from '../bookmarks.ts'
import { NodeBadge } from './NodeBadge.tsx'

interface NameEditorSheetProps {
  readonly node: BookmarkNode | undefined
  readonly onSave: (name: string) => void
}

/** Names a new folder, or gives a bookmark or folder another name. */
export function NameEditorSheet({ node, onSave }: NameEditorSheetProps) {
  const texts = useTexts().browser.bookmarks
  return (
    <TitleEditorSheet
      {...contentFor(node, texts)}
      initialText={node?.title ?? ''}
      leading={<NodeBadge node={node} size={48} />}
      keyPrefix="bookmark-title-editor"
      onSave={onSave}
    />
  )
}

function contentFor(node: BookmarkNode | undefined, texts: Texts['browser']['bookmarks']) {
  if (!node) {
    return {
      title: texts.createFolder,
      description: texts.createFolderDescription,
      label: texts.folderName,
      saveLabel: texts.saveFolder,
    }
  }
  return {
    title: node.kind === 'folder' ? texts.renameFolder : texts.renameBookmark,
    description: texts.renameDescription,
    label: texts.name,
    saveLabel: texts.save,
  }
}
