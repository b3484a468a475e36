import { useAtomValue } from 'jotai'
import { FadeVisibility } from '../../design/motion/components/FadeVisibility.tsx'
import { addressEditor } from './address_bar.ts'
import { browserOmniboxProvider, hasNoActiveQuery } from './address_bar_edit_session.ts'
import styles from './OmniboxSheet.module.css'
import { OmniboxSuggestionList } from './OmniboxSuggestionList.tsx'

export const mobileListId = 'browser-omnibox-sheet'

/** On a phone the suggestions cover the page. The sheet fills its parent; pressed beside them, it goes. */
export function OmniboxSheet() {
  const isEditing = useAtomValue(addressEditor.isEditingProvider)
  const state = useAtomValue(browserOmniboxProvider)
  const isShown = isEditing && !hasNoActiveQuery(state)
  return (
    <FadeVisibility
      visible={isShown}
      className={styles.sheet}
      onMouseDown={(event) => event.preventDefault()}
      onClick={({ target }) => {
        if (!(target as Element).closest('[role="option"]')) addressEditor.endEditing()
      }}
    >
      {isShown && (
        <OmniboxSuggestionList id={mobileListId} editor={addressEditor} state={state} layout="mobile" />
      )}
    </FadeVisibility>
  )
}
