import { useAtomValue } from 'jotai'
import { ChevronDown, FileText } from 'lucide-react'
import { useState } from 'react'
import { MarkdownTextView } from '../../design/markdown/MarkdownTextView.tsx'
import { RevealOnExpand } from '../../design/motion/components/RevealOnExpand.tsx'
import { pair, useTexts } from '../../l10n/l10n.ts'
import { FlowErrorLine } from '../kit/failures.tsx'
import { LearningListRow } from '../kit/LearningListRow.tsx'
import type { LevelKey } from '../learning_repository.ts'
import styles from './LevelSources.module.css'
import { type SourcePlace, sourcePlaces } from './source_places.ts'
import { unitRun } from './unit_run.ts'

interface LevelSourcesProps {
  readonly level: LevelKey
  /** The lesson is their text already. */
  readonly areQuoted: boolean
}

/** The places in the material that a lesson rests on, each to be read there and then. */
export function LevelSources({ level, areQuoted }: LevelSourcesProps) {
  const texts = useTexts().notebookDetail
  const { value: passages = [], error } = useAtomValue(unitRun(level).sourcesProvider)
  if (passages.length === 0 && error === undefined) return null
  return (
    <section className={styles.sources} data-testid="level-sources">
      <h2>{texts.tabSources}</h2>
      {error !== undefined && <FlowErrorLine error={error} />}
      {sourcePlaces(passages).map((place) => (
        <Source key={place.number} place={place} canOpen={!areQuoted} />
      ))}
    </section>
  )
}

function Source({ place, canOpen }: { readonly place: SourcePlace; readonly canOpen: boolean }) {
  const [isOpen, setIsOpen] = useState(false)
  const { materialName, headings, page, text } = place
  const heading = headings.at(-1)
  const where = [
    heading === undefined ? undefined : materialName,
    page === undefined ? undefined : pair(`第 ${page} 页`, `Page ${page}`),
  ]
  return (
    <div className={styles.place}>
      <LearningListRow
        leading={<FileText aria-hidden />}
        title={heading ?? materialName}
        subtitle={where.filter((each) => each !== undefined).join(' · ')}
        trailing={
          canOpen && (
            <ChevronDown aria-hidden size={18} className={styles.chevron} data-open={isOpen || undefined} />
          )
        }
        isExpanded={canOpen ? isOpen : undefined}
        onTap={canOpen ? () => setIsOpen(!isOpen) : undefined}
        padding={12}
      />
      <RevealOnExpand isOpen={isOpen}>
        <blockquote className={styles.passage}>
          <MarkdownTextView text={text} fontSize={15} lineHeight={1.7} />
        </blockquote>
      </RevealOnExpand>
    </div>
  )
}
