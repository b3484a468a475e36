import { useAtomValue } from 'jotai'
import { cutText, longest } from '../../../protocol/page_lengths.ts'
import { useTexts } from '../../l10n/l10n.ts'
import type { AddressBarEditState } from './address_bar_edit_session.ts'
import { OmniboxSearchRow } from './OmniboxSearchRow.tsx'
import styles from './OmniboxSuggestionList.module.css'
import { OmniboxSuggestionRow } from './OmniboxSuggestionRow.tsx'
import type { OmniboxEditController } from './omnibox_edit_controller.ts'
import type { OpeningPlace } from './opening_place.ts'
import { isSearch, panelRows, type SuggestionRow } from './suggestion_rows.ts'

interface OmniboxSuggestionListProps {
  readonly id: string
  readonly editor: OmniboxEditController
  readonly state: AddressBarEditState
  readonly layout: 'desktop' | 'mobile'
}

/** What a typed text may mean: the address that it begins, the words themselves, and what else fits. */
export function OmniboxSuggestionList({ id, editor, state, layout }: OmniboxSuggestionListProps) {
  const texts = useTexts().browser.omnibox
  const chosenId = useAtomValue(editor.chosenRowIdProvider)
  const { addresses, others, meantId } = panelRows(state, useAtomValue(editor.textProvider))
  // Of a pasted page, only the beginning fits into a line.
  const query = cutText(state.query.trim(), longest.title)
  const common = (row: SuggestionRow) => ({
    id: row.id,
    isChosen: row.id === chosenId,
    isHighlighted: !chosenId && row.id === meantId,
    onTap: (place: OpeningPlace) => editor.chooseRow(row, place),
  })
  return (
    <div
      id={id}
      role="listbox"
      aria-label={texts.searchSuggestions}
      aria-busy={state.loading}
      className={styles.list}
      data-layout={layout}
      data-testid={`browser-omnibox-${layout}-suggestions`}
    >
      {addresses.map(
        (row) =>
          row.suggestion && (
            <OmniboxSuggestionRow key={row.id} {...common(row)} suggestion={row.suggestion} isAddress />
          ),
      )}
      {others.length > 0 && <div className={styles.header}>{texts.searchSuggestions}</div>}
      {others.map((row) => {
        const { suggestion } = row
        if (!suggestion) return <OmniboxSearchRow key={row.id} {...common(row)} title={query} query={query} />
        if (!isSearch(suggestion))
          return <OmniboxSuggestionRow key={row.id} {...common(row)} suggestion={suggestion} />
        return (
          <OmniboxSearchRow
            key={row.id}
            {...common(row)}
            title={suggestion.title}
            query={query}
            onFill={() => editor.fill(suggestion.title)}
            fillKey={`browser-omnibox-fill-${suggestion.id}`}
          />
        )
      })}
    </div>
  )
}
