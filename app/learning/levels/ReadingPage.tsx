import type { LearningPathUnit, UnitLesson } from '../../../protocol/learning/notebooks.ts'
import { MarkdownTextView } from '../../design/markdown/MarkdownTextView.tsx'
import { Phrase } from '../../design/pieces/Phrase.tsx'
import { TagChipWrap } from '../../design/pieces/TagChipWrap.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import type { SectionKey } from '../learning_repository.ts'
import { LevelSources } from './LevelSources.tsx'
import styles from './ReadingPage.module.css'

interface ReadingPageProps {
  readonly section: SectionKey
  readonly unit: LearningPathUnit
  readonly content: UnitLesson
}

/** The lesson of a level, to be read in peace. */
export function ReadingPage({ section, unit, content }: ReadingPageProps) {
  const texts = useTexts().unitStudy
  const heading = content.title || unit.title
  // A level that no model has named is called after its only concept.
  const concepts = unit.concepts.filter(({ title }) => title !== heading)
  return (
    <article className={styles.lesson}>
      <p className={styles.caption}>{texts.reading}</p>
      {concepts.length > 0 && <TagChipWrap items={concepts.map(({ title }) => ({ label: title }))} />}
      <h1 tabIndex={-1}>
        <Phrase>{heading}</Phrase>
      </h1>
      {content.isMadeWithoutAi && (
        <p className={styles.note} data-testid="lesson-without-ai">
          {texts.withoutAi}
        </p>
      )}
      <MarkdownTextView text={content.lessonText ?? ''} fontSize={17} lineHeight={1.75} />
      <LevelSources section={section} />
    </article>
  )
}
