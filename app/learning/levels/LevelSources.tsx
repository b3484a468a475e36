import { useAtomValue } from 'jotai'
import { FileText } from 'lucide-react'
import { useTexts } from '../../l10n/l10n.ts'
import { FlowErrorLine } from '../kit/failures.tsx'
import { LearningListRow } from '../kit/LearningListRow.tsx'
import type { SectionKey } from '../learning_repository.ts'
import { compareSources } from '../study/open_sources.tsx'
import { sectionSourcesProvider } from '../study_reads.ts'
import styles from './LevelSources.module.css'

/** The places in the material that a lesson rests on, each to be read there and then. */
export function LevelSources({ section }: { readonly section: SectionKey }) {
  const texts = useTexts().notebookDetail
  const { value: { sources = [] } = {}, error } = useAtomValue(sectionSourcesProvider(section))
  if (sources.length === 0 && error === undefined) return null
  return (
    <section className={styles.sources} data-testid="level-sources">
      <h2>{texts.tabSources}</h2>
      {error !== undefined && <FlowErrorLine error={error} />}
      {sources.map(({ id, label, materialName }) => {
        const [place = materialName, ...around] = label.split(' · ')
        return (
          <LearningListRow
            key={id}
            leading={<FileText aria-hidden />}
            title={place}
            subtitle={around.join(' · ')}
            onTap={() => void compareSources(section, id)}
            padding={12}
            data-testid={`level-source-${id}`}
          />
        )
      })}
    </section>
  )
}
