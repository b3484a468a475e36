import { FileText } from 'lucide-react'
import type { SectionSource } from '../../../../protocol/learning/service.ts'
import { GlassToneChip } from '../../../design/pieces/GlassToneChip.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import styles from './SourceChips.module.css'
import { sourceName } from './source_name.ts'

interface SourceChipsProps {
  /** None until they are read. */
  readonly sources: readonly SectionSource[] | undefined
  readonly onOpen: (sourceId: string) => void
}

const mostNamed = 2

/** Where a card was taken from. Many sources are one button: they are leafed through behind it. */
export function SourceChips({ sources, onOpen }: SourceChipsProps) {
  const texts = useTexts().sectionStudy
  // What lies below must not move away under the finger.
  if (!sources) return <div className={styles.chips} />
  const [first] = sources
  if (!first) return undefined
  const original = texts.sources
  const chips =
    sources.length > mostNamed
      ? [{ id: first.id, label: `${original} (${sources.length})` }]
      : sources.map((source) => ({ id: source.id, label: sourceName(source) || original }))
  return (
    <div className={styles.chips}>
      {chips.map(({ id, label }) => (
        <GlassToneChip
          key={id}
          icon={FileText}
          label={label}
          onTap={() => onOpen(id)}
          data-testid={`card-source-${id}`}
        />
      ))}
    </div>
  )
}
