import { ChevronRight } from 'lucide-react'
import { PressableRow } from '../../design/lists/PressableRow.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import type { SettingsSectionEntry } from '../categories.ts'
import styles from './CategoryList.module.css'
import { Pill } from './Pill.tsx'

interface CategoryListProps {
  readonly entries: readonly SettingsSectionEntry[]
  readonly onChosen: (entry: SettingsSectionEntry) => void
}

/** Categories with what holds in each of them now. */
export function CategoryList({ entries, onChosen }: CategoryListProps) {
  const texts = useTexts().settings.dashboard
  return (
    <div className={styles.list}>
      {entries.map((entry) => {
        const { id, icon: Icon, title, subtitle } = entry
        return (
          <PressableRow
            key={id}
            className={styles.row}
            onTap={() => onChosen(entry)}
            data-testid={`settings-overview-${id}`}
          >
            <Icon aria-hidden size={22} />
            <span className={styles.title}>{id === 'advanced' ? texts.advanced : title}</span>
            {id === 'defaultBrowser' ? (
              <Pill isHighlighted>{texts.openSystem}</Pill>
            ) : (
              subtitle && <Pill>{subtitle}</Pill>
            )}
            <ChevronRight aria-hidden size={12} className={styles.arrow} />
          </PressableRow>
        )
      })}
    </div>
  )
}
