import { ArrowUpLeft, Search } from 'lucide-react'
import { useTexts } from '../../l10n/l10n.ts'
import styles from './OmniboxSearchRow.module.css'
import { SuggestionOption, type SuggestionOptionProps } from './SuggestionOption.tsx'

interface OmniboxSearchRowProps extends SuggestionOptionProps {
  readonly title: string
  /** The typed part of the title stands out. */
  readonly query: string
  /** Puts the words into the field, to be typed on. */
  readonly onFill?: () => void
  readonly fillKey?: string
}

export function OmniboxSearchRow({ title, query, onFill, fillKey, ...option }: OmniboxSearchRowProps) {
  const label = useTexts().browser.omnibox.fillSuggestion
  const start = title.toLowerCase().indexOf(query.toLowerCase())
  const end = start + query.length
  return (
    <SuggestionOption {...option} className={onFill ? `${styles.row} ${styles.withFill}` : styles.row}>
      <Search size={20} aria-hidden />
      <span className={styles.title}>
        {start < 0 ? title : title.slice(0, start)}
        {start >= 0 && <span className={styles.typed}>{title.slice(start, end)}</span>}
        {start >= 0 && title.slice(end)}
      </span>
      {onFill && (
        <button
          type="button"
          tabIndex={-1}
          className={styles.fill}
          aria-label={label}
          title={label}
          data-testid={fillKey}
          onClick={(event) => {
            event.stopPropagation()
            onFill()
          }}
        >
          <ArrowUpLeft size={18} aria-hidden />
        </button>
      )}
    </SuggestionOption>
  )
}
