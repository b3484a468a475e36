import { useRef, useState } from 'react'
import { useDialog } from 'react-aria/useDialog'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { OneLineInput } from '../../../design/form/OneLineInput.tsx'
import { GlassSurface } from '../../../design/surface/GlassSurface.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import styles from './BookmarkEditorSheet.module.css'

interface BookmarkEditorSheetProps {
  readonly title: string
  readonly initialText: string
  readonly onCancel: () => void
  readonly onSave: (text: string) => void
}

/** Edits the address of a bookmark. */
export function BookmarkEditorSheet({ title, initialText, onCancel, onSave }: BookmarkEditorSheetProps) {
  const texts = useTexts().browser.bookmarks
  const [text, setText] = useState(initialText)
  const dialog = useRef<HTMLDivElement>(null)
  const { dialogProps, titleProps } = useDialog({}, dialog)
  const save = () => {
    if (text.trim() !== '') onSave(text.trim())
  }
  return (
    <div {...dialogProps} ref={dialog} className={styles.dialog}>
      <GlassSurface
        glass
        cornerRadius={28}
        padding="24px 20px 20px"
        colour="light-dark(#fff, #302e2c)"
        className={styles.card}
      >
        <h2 {...titleProps}>{title}</h2>
        <OneLineInput
          className={styles.field ?? ''}
          aria-label={title}
          placeholder={title}
          inputMode="url"
          data-testid="bookmark-title-editor-field"
          autoCapitalize="none"
          value={text}
          onChanged={setText}
          onSubmitted={save}
        />
        <div className={styles.buttons}>
          <GlassActionButton
            label={texts.cancel}
            width="100%"
            background="transparent"
            data-testid="bookmark-title-editor-cancel"
            onPressed={() => onCancel()}
          />
          <GlassActionButton
            label={texts.save}
            width="100%"
            background="var(--action)"
            data-testid="bookmark-title-editor-save"
            onPressed={save}
          />
        </div>
      </GlassSurface>
    </div>
  )
}
