import { useAtomValue } from 'jotai'
import { CircleX, RotateCw, Search, X } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import { AnchoredSuggestionCard } from '../../design/motion/components/AnchoredSuggestionCard.tsx'
import { pair, useTexts } from '../../l10n/l10n.ts'
import { barsGiveWayProvider, pageAreaProvider } from '../chrome/page_area.ts'
import { findTab } from '../tabs/open_tabs.ts'
import { activeTabProvider } from '../workspace/workspace.ts'
import { AddressFieldText } from './AddressFieldText.tsx'
import { addressEditor, shownAddressProvider, stopInFront, submitInFront } from './address_bar.ts'
import { browserOmniboxProvider, hasNoActiveQuery } from './address_bar_edit_session.ts'
import { BeforeTyping, offersBeforeTypingProvider } from './BeforeTyping.tsx'
import styles from './DesktopAddressField.module.css'
import { takesDroppedAddress } from './dropped_address.ts'
import { OmniboxSuggestionList } from './OmniboxSuggestionList.tsx'
import { PageLoadProgressBar } from './PageLoadProgressBar.tsx'

/** As wide as suggestions read well, unless the buttons beside it would be covered. */
const openWidth = (toolbarWidth: number) => Math.min(Math.max(toolbarWidth - 380, 340), 640)

/** The address of the tab in front, as wide as the place it is given. Typed in, it grows into a card of suggestions. */
export function DesktopAddressField({ leading }: { readonly leading?: ReactNode }) {
  const listId = useId()
  const address = useAtomValue(shownAddressProvider)
  const isEditing = useAtomValue(addressEditor.isEditingProvider)
  const { width } = useAtomValue(pageAreaProvider)
  // Over a page that has the whole screen, the place is wide enough, and the engine has a button beside it.
  const staysAsWide = useAtomValue(barsGiveWayProvider)
  const state = useAtomValue(browserOmniboxProvider)
  const showsList = isEditing && !hasNoActiveQuery(state)
  const offersMore = useAtomValue(offersBeforeTypingProvider)
  return (
    <AnchoredSuggestionCard
      className={styles.field}
      isOpen={isEditing}
      fieldHeight={34}
      openWidth={staysAsWide ? 0 : openWidth(width)}
      maxHeight="min(560px, 80vh)"
      header={
        <div
          {...takesDroppedAddress(submitInFront)}
          className={styles.row}
          data-editing={isEditing}
          data-empty={address === ''}
        >
          <span className={styles.leading}>
            {isEditing || address === '' ? <Search size={16} aria-hidden /> : leading}
          </span>
          <AddressFieldText
            editor={addressEditor}
            address={address}
            data-testid="browser-desktop-address-field"
            listId={showsList ? listId : undefined}
          />
          {isEditing ? <ClearButton /> : address !== '' && <ReloadOrStop />}
        </div>
      }
    >
      {isEditing && !showsList && offersMore && <BeforeTyping editor={addressEditor} isCompact />}
      {showsList && (
        <OmniboxSuggestionList id={listId} editor={addressEditor} state={state} layout="desktop" />
      )}
    </AnchoredSuggestionCard>
  )
}

function ClearButton() {
  const text = useAtomValue(addressEditor.textProvider)
  const label = pair('清除', 'Clear')
  if (text === '') return <span className={styles.button} />
  return (
    <button
      type="button"
      tabIndex={-1}
      className={styles.button}
      aria-label={label}
      title={label}
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => addressEditor.clear()}
    >
      <CircleX size={16} aria-hidden />
    </button>
  )
}

function ReloadOrStop() {
  const texts = useTexts().browser.navigationControls
  const tab = useAtomValue(activeTabProvider)
  if (!tab) return undefined
  const navigation = findTab(tab.tab.id)?.navigation
  const label = tab.isLoading ? texts.stopLoading : texts.reload
  return (
    <>
      <PageLoadProgressBar />
      <button
        type="button"
        className={styles.button}
        aria-label={label}
        title={label}
        onClick={() => (tab.isLoading ? stopInFront() : void navigation?.reload())}
      >
        {tab.isLoading ? <X size={16} aria-hidden /> : <RotateCw size={14} aria-hidden />}
      </button>
    </>
  )
}
