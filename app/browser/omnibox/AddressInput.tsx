import { useAtomValue } from 'jotai'
import { useTexts } from '../../l10n/l10n.ts'
import styles from './AddressInput.module.css'
import { openAddressFieldMenu } from './address_field_menu.ts'
import type { OmniboxEditController } from './omnibox_edit_controller.ts'

export interface AddressInputProps {
  readonly editor: OmniboxEditController
  /** The list of suggestions, for screen readers. */
  readonly listId?: string | undefined
  readonly className?: string | undefined
  readonly 'data-testid': string
  /** Has the keyboard from the first moment of its dialog. */
  readonly 'data-autofocus'?: true
}

/** The bare input of every address field. Its text is the editor's. */
export function AddressInput({ editor, listId, className = '', ...rest }: AddressInputProps) {
  const texts = useTexts().browser
  const chosenRowId = useAtomValue(editor.chosenRowIdProvider)
  return (
    <input
      {...rest}
      ref={editor.attach}
      onContextMenu={({ nativeEvent }) => openAddressFieldMenu(nativeEvent, editor)}
      className={`${styles.input} ${className}`}
      type="text"
      inputMode="url"
      enterKeyHint="go"
      autoCapitalize="none"
      autoComplete="off"
      autoCorrect="off"
      spellCheck={false}
      placeholder={texts.addressBar.emptyLabel}
      aria-label={texts.desktopChrome.addressField}
      role="combobox"
      aria-autocomplete="both"
      aria-expanded={listId !== undefined}
      aria-controls={listId}
      aria-activedescendant={chosenRowId}
    />
  )
}
