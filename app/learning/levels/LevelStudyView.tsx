import type { LearningPathUnit, UnitLesson } from '../../../protocol/learning/notebooks.ts'
import { MarkdownTextView } from '../../design/markdown/MarkdownTextView.tsx'
import { TagChipWrap } from '../../design/pieces/TagChipWrap.tsx'
import { pair, useTexts } from '../../l10n/l10n.ts'
import type { LevelKey } from '../learning_repository.ts'
import { LevelSources } from './LevelSources.tsx'
import styles from './LevelStudyView.module.css'

interface LevelStudyViewProps {
  readonly level: LevelKey
  readonly unit: LearningPathUnit
  /** None for the moment until it has been read. */
  readonly content: UnitLesson | undefined
}

/** The lesson of a level, to be read in peace. */
export function LevelStudyView({ level, unit, content }: LevelStudyViewProps) {
  const texts = useTexts().unitStudy
  const heading = content?.title || unit.title
  // A level that no model has named is called after its only concept.
  const concepts = unit.concepts.filter(({ title }) => title !== heading)
  return (
    <article className={styles.lesson}>
      <p className={styles.caption}>{texts.reading}</p>
      {concepts.length > 0 && <TagChipWrap items={concepts.map(({ title }) => ({ label: title }))} />}
      <h1 tabIndex={-1} data-autofocus>
        {heading}
      </h1>
      {content && (
        <>
          {content.isMadeWithoutAi && (
            <p className={styles.note} data-testid="lesson-without-ai">
              {pair('没有 AI 参与：以下是资料原文。', 'No AI took part: this is the text of your material.')}
            </p>
          )}
          <MarkdownTextView text={content.lessonText ?? ''} fontSize={17} lineHeight={1.75} />
          <LevelSources level={level} areQuoted={content.isMadeWithoutAi} />
        </>
      )}
    </article>
  )
}
