import { useId, useRef, useState } from 'react'
import { useDialog } from 'react-aria/useDialog'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { OneLineInput } from '../../../design/form/OneLineInput.tsx'
import { GlassSurface } from '../../../design/surface/GlassSurface.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import { typedBookmarkAddress } from '../typed_address.ts'
import styles from './BookmarkEditorSheet.module.css'

interface BookmarkEditorSheetProps {
  readonly title: string
  readonly initialText: string
  readonly onCancel: () => void
  readonly onSave: (text: string) => void
}

/** Edits the address of a bookmark. */
export function BookmarkEditorSheet({ title, initialText, onCancel, onSave }: BookmarkEditorSheetProps) {
  const { bookmarks: texts, loadError } = useTexts().browser
  const [text, setText] = useState(initialText)
  const [isRefused, setIsRefused] = useState(false)
  const reasonId = useId()
  const dialog = useRef<HTMLDivElement>(null)
  const { dialogProps, titleProps } = useDialog({}, dialog)
  const save = () => {
    if (text.trim() === '') return
    const address = text.trim() === initialText.trim() ? initialText : typedBookmarkAddress(text)
    if (address === undefined) setIsRefused(true)
    else onSave(address)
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
          onChanged={(typed) => {
            setText(typed)
            setIsRefused(false)
          }}
          onSubmitted={save}
          aria-invalid={isRefused}
          aria-describedby={isRefused ? reasonId : undefined}
        />
        {isRefused && (
          <p id={reasonId} role="alert" className={styles.refusal} data-testid="bookmark-address-refusal">
            {loadError.badUrlTitle}
          </p>
        )}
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
