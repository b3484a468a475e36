import type { CurriculumUnit } from '../../../protocol/learning/service.ts'
import { type ChipTone, GlassToneChip } from '../../design/pieces/GlassToneChip.tsx'
import { Phrase } from '../../design/pieces/Phrase.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import { heroKeyOfSection } from '../kit/hero_pictures.ts'
import { LearningHeroCard } from '../kit/LearningHeroCard.tsx'
import { sectionPage } from '../study_pages.tsx'
import styles from './UnitRow.module.css'

const tones: Readonly<Record<CurriculumUnit['progress'], ChipTone>> = {
  mastered: 'success',
  skipped: 'neutral',
  needsReview: 'warning',
  inProgress: 'neutral',
  unstarted: 'neutral',
}

interface UnitRowProps {
  readonly notebookId: string
  readonly unit: CurriculumUnit
}

/** A unit with how well it is known. Its section opens out of the small page at its side. */
export function UnitRow({ notebookId, unit: { id, title, goal, progress, isDue } }: UnitRowProps) {
  const texts = useTexts().learningMap.progress
  const shown = isDue ? 'needsReview' : progress
  return (
    <LearningHeroCard
      className={styles.unit}
      pictureKey={heroKeyOfSection({ notebookId, sectionId: id })}
      page={() => sectionPage({ notebookId, sectionId: id })}
      data-testid={`map-unit-${id}`}
    >
      {(hero) => (
        <>
          <span className={styles.texts}>
            <GlassToneChip
              label={texts[shown]}
              tone={tones[shown]}
              selected={tones[shown] !== 'neutral'}
              className={styles.chip ?? ''}
            />
            <strong>
              <Phrase>{title}</Phrase>
            </strong>
            {goal && <span className={styles.goal}>{goal}</span>}
          </span>
          <span aria-hidden className={styles.tile}>
            {hero(<span className={styles.page}>{title}</span>, 12)}
          </span>
        </>
      )}
    </LearningHeroCard>
  )
}
