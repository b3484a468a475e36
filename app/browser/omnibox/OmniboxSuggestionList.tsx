import { useAtomValue } from 'jotai'
import { useTexts } from '../../l10n/l10n.ts'
import type { AddressBarEditState } from './address_bar_edit_session.ts'
import { OmniboxSearchRow } from './OmniboxSearchRow.tsx'
import styles from './OmniboxSuggestionList.module.css'
import { OmniboxSuggestionRow } from './OmniboxSuggestionRow.tsx'
import type { OmniboxEditController } from './omnibox_edit_controller.ts'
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
  const { topHit, query, others } = panelRows(state)
  const common = (row: SuggestionRow) => ({
    id: row.id,
    isChosen: row.id === chosenId,
    onTap: () => editor.choose(row.submitText),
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
      {topHit?.suggestion && (
        <OmniboxSuggestionRow
          {...common(topHit)}
          suggestion={topHit.suggestion}
          isTopHit
          isHighlighted={!chosenId}
        />
      )}
      <div className={styles.header}>{texts.searchSuggestions}</div>
      <OmniboxSearchRow
        {...common(query)}
        title={query.submitText}
        query={query.submitText}
        isHighlighted={!topHit && !chosenId}
      />
      {others.map((row) => {
        const { suggestion } = row
        if (!suggestion) return undefined
        if (!isSearch(suggestion))
          return <OmniboxSuggestionRow key={row.id} {...common(row)} suggestion={suggestion} />
        return (
          <OmniboxSearchRow
            key={row.id}
            {...common(row)}
            title={suggestion.title}
            query={query.submitText}
            onFill={() => editor.fill(suggestion.title)}
            fillKey={`browser-omnibox-fill-${suggestion.id}`}
          />
        )
      })}
    </div>
  )
}
