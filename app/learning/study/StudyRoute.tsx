import { Circle, CircleCheck, CircleDot, Files, FileText } from 'lucide-react'
import type { ActivityBlockContent } from '../../../protocol/learning/blocks.ts'
import type { SectionSource, SectionWindow } from '../../../protocol/learning/service.ts'
import { GroupedSection } from '../../design/lists/GroupedSection.tsx'
import { GroupedSectionRow } from '../../design/lists/GroupedSectionRow.tsx'
import { pair } from '../../l10n/l10n.ts'
import type { SectionKey } from '../learning_repository.ts'
import { compareSources } from './open_sources.tsx'
import styles from './StudyRoute.module.css'

interface StudyRouteProps {
  readonly section: SectionKey
  readonly window: SectionWindow
  readonly sources: readonly SectionSource[]
  readonly current: number
  readonly onChosen: (at: number) => void
}

/** Beside the card, where there is room: what comes, and where it is from. */
export function StudyRoute({ section, window, sources, current, onChosen }: StudyRouteProps) {
  const { index, count, items, completedBlocks } = window
  const part = pair(`第 ${index + 1}/${count} 段`, `part ${index + 1} of ${count}`)
  return (
    <aside className={styles.route}>
      <GroupedSection title={pair(`本节学习路线 · ${part}`, `This section · ${part}`)}>
        {items.map(({ id, content }, at) => {
          const isDone = completedBlocks.includes(id)
          const isCurrent = at === current
          return (
            <GroupedSectionRow
              key={id}
              title={kindNames()[content.tag]}
              subtitle={isCurrent ? pair('当前', 'Now') : undefined}
              icon={isDone ? CircleCheck : isCurrent ? CircleDot : Circle}
              iconColour={
                isDone
                  ? 'light-dark(#229a63, #4cc38a)'
                  : isCurrent
                    ? 'var(--accent)'
                    : 'var(--secondary-foreground)'
              }
              onTap={() => onChosen(at)}
              data-testid={`route-${at}`}
            />
          )
        })}
      </GroupedSection>
      {sources.length > 0 && (
        <GroupedSection title={pair('本节原件', 'Sources of this section')}>
          <GroupedSectionRow
            title={pair('打开原件对照', 'Compare with sources')}
            icon={Files}
            onTap={() => void compareSources(section)}
          />
          {sources.map(({ id, label }) => (
            <GroupedSectionRow
              key={id}
              title={label}
              icon={FileText}
              onTap={() => void compareSources(section, id)}
              data-testid={`route-source-${id}`}
            />
          ))}
        </GroupedSection>
      )}
    </aside>
  )
}

const kindNames = (): Readonly<Record<ActivityBlockContent['tag'], string>> => ({
  sectionBrief: pair('章节导读', 'Introduction'),
  intensiveReading: pair('连贯精读', 'Close reading'),
  fadedWorkedExample: pair('渐隐例题', 'Worked example'),
  minimalPairGallery: pair('边界对照', 'Contrasts'),
  interactiveExplainer: pair('互动图解', 'Explainer'),
  diagnosticMcq: pair('随堂诊断', 'Quick check'),
  tokenBankCloze: pair('词元拼装', 'Fill the gaps'),
  stepBugSpotter: pair('步骤排错', 'Find the wrong step'),
  flashcardRecall: pair('主动提取', 'Recall'),
  microOpenProbe: pair('要点简答', 'In your own words'),
  microClarifier: pair('要点辨析', 'Another angle'),
})
