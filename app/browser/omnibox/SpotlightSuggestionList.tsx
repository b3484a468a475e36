import { useAtomValue } from 'jotai'
import { CircleAlert, type LucideIcon, Search } from 'lucide-react'
import { useTexts } from '../../l10n/l10n.ts'
import { browserOmniboxProvider } from './address_bar_edit_session.ts'
import { BeforeTyping } from './BeforeTyping.tsx'
import type { OmniboxEditController } from './omnibox_edit_controller.ts'
import styles from './SpotlightSuggestionList.module.css'
import { SpotlightSuggestionRow } from './SpotlightSuggestionRow.tsx'
import { spotlightRows } from './suggestion_rows.ts'

interface SpotlightSuggestionListProps {
  readonly id: string
  readonly editor: OmniboxEditController
}

export function SpotlightSuggestionList({ id, editor }: SpotlightSuggestionListProps) {
  const texts = useTexts().browser.omnibox
  const state = useAtomValue(browserOmniboxProvider)
  const chosenId = useAtomValue(editor.chosenRowIdProvider)
  const { suggestions, loading, error, query } = state
  if (query.trim() === '')
    return (
      <div className={styles.list}>
        <BeforeTyping editor={editor} isCompact={false} />
      </div>
    )
  if (loading && suggestions.length === 0) return <StatusLine icon={Search} text={texts.loading} />
  if (error) return <StatusLine icon={CircleAlert} text={texts.loadFailed} />
  if (suggestions.length === 0) return <StatusLine icon={Search} text={texts.empty} />
  return (
    <div
      id={id}
      role="listbox"
      aria-label={texts.searchSuggestions}
      aria-busy={loading}
      className={styles.list}
    >
      {spotlightRows(state).map(
        (row) =>
          row.suggestion && (
            <SpotlightSuggestionRow
              key={row.id}
              id={row.id}
              suggestion={row.suggestion}
              isChosen={row.id === chosenId}
              onTap={(place) => editor.chooseRow(row, place)}
            />
          ),
      )}
    </div>
  )
}

function StatusLine({ icon: Icon, text }: { icon: LucideIcon; text: string }) {
  return (
    <p role="status" className={styles.status}>
      <Icon size={18} aria-hidden /> {text}
    </p>
  )
}
