import type { LearningPath } from '../../../protocol/learning/notebooks.ts'
import { useTexts } from '../../l10n/l10n.ts'
import { LearningListRow } from '../kit/LearningListRow.tsx'

interface LearningPathViewProps {
  readonly notebookId: string
  readonly path: LearningPath
}

export function LearningPathView({ path }: LearningPathViewProps) {
  const texts = useTexts().notebookDetail.flow
  return (
    <section aria-label={texts.pathTitle} data-testid="learning-path-ready">
      {path.units.map(({ id, title }) => (
        <LearningListRow key={id} title={title} padding="14px 0" />
      ))}
    </section>
  )
}
