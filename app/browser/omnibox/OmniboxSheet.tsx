import { atom, useAtomValue } from 'jotai'
import { FadeVisibility } from '../../design/motion/components/FadeVisibility.tsx'
import { addressEditor } from './address_bar.ts'
import { browserOmniboxProvider, hasNoActiveQuery } from './address_bar_edit_session.ts'
import { BeforeTyping, offersBeforeTypingProvider } from './BeforeTyping.tsx'
import styles from './OmniboxSheet.module.css'
import { OmniboxSuggestionList } from './OmniboxSuggestionList.tsx'

export const mobileListId = 'browser-omnibox-sheet'

/** Whether there is anything to suggest for the address that is edited. */
export const hasSuggestionsProvider = atom(
  (get) =>
    get(addressEditor.isEditingProvider) &&
    (!hasNoActiveQuery(get(browserOmniboxProvider)) || get(offersBeforeTypingProvider)),
)

/** On a phone the suggestions cover the page. The sheet fills its parent; pressed beside them, it goes. */
export function OmniboxSheet() {
  const state = useAtomValue(browserOmniboxProvider)
  const isShown = useAtomValue(hasSuggestionsProvider)
  const hasQuery = !hasNoActiveQuery(state)
  return (
    <FadeVisibility
      visible={isShown}
      className={styles.sheet}
      onMouseDown={(event) => event.preventDefault()}
      onClick={({ target }) => {
        if (!(target as Element).closest('[role="option"], button')) addressEditor.endEditing()
      }}
    >
      {isShown && !hasQuery && <BeforeTyping editor={addressEditor} isCompact={false} />}
      {isShown && hasQuery && (
        <OmniboxSuggestionList id={mobileListId} editor={addressEditor} state={state} layout="mobile" />
      )}
    </FadeVisibility>
  )
}
