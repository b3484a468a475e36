import { useId, useRef, useState } from 'react'
import { useDismissEnclosingSheet } from '../../../design/overlays/sheet_scope.ts'
import { type Texts, useTexts } from '../../../l10n/l10n.ts'
import type { BookmarkNode } from '../bookmarks.ts'
import styles from './NameEditorSheet.module.css'
import { NodeBadge } from './NodeBadge.tsx'
import { NodeSheet } from './NodeSheet.tsx'
import { OneLineInput } from './OneLineInput.tsx'

interface NameEditorSheetProps {
  readonly node: BookmarkNode | undefined
  readonly onSave: (name: string) => void
}

/** Names a new folder, or gives a bookmark or folder another name. */
export function NameEditorSheet({ node, onSave }: NameEditorSheetProps) {
  const texts = useTexts().browser.bookmarks
  const dismiss = useDismissEnclosingSheet()
  const [text, setText] = useState(node?.title ?? '')
  const fieldId = useId()
  const { title, description, field, save } = contentFor(node, texts)
  const name = text.trim()
  const isSaved = useRef(false)
  const confirm = () => {
    if (name === '' || isSaved.current) return
    isSaved.current = true
    onSave(name)
    void dismiss()
  }
  return (
    <NodeSheet
      title={title}
      description={description}
      confirmLabel={save}
      onConfirm={name === '' ? undefined : confirm}
      cancelKey="bookmark-title-editor-cancel"
      confirmKey="bookmark-title-editor-save"
    >
      <div className={styles.field}>
        <NodeBadge node={node} size={48} />
        <div>
          <label htmlFor={fieldId}>{field}</label>
          <OneLineInput
            id={fieldId}
            value={text}
            onChanged={setText}
            onSubmitted={confirm}
            placeholder={field}
            autoCapitalize="sentences"
          />
        </div>
      </div>
    </NodeSheet>
  )
}

function contentFor(node: BookmarkNode | undefined, texts: Texts['browser']['bookmarks']) {
  if (!node) {
    return {
      title: texts.createFolder,
      description: texts.createFolderDescription,
      field: texts.folderName,
      save: texts.saveFolder,
    }
  }
  return {
    title: node.kind === 'folder' ? texts.renameFolder : texts.renameBookmark,
    description: texts.renameDescription,
    field: texts.name,
    save: texts.save,
  }
}
