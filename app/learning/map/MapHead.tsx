import type { NotebookDetail } from '../../../protocol/learning/service.ts'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { currentTranslations, useTexts } from '../../l10n/l10n.ts'
import { FlowPrimaryButton } from '../kit/flow_buttons.tsx'
import { LearningPageHeader } from '../kit/LearningPageHeader.tsx'
import { showLearningSheet } from '../kit/learning_sheet.tsx'
import { openSection } from '../study_pages.tsx'
import { LearningGoalEditor } from './LearningGoalEditor.tsx'
import styles from './MapHead.module.css'

/** What the notebook is about, and where to go on. */
export function MapHead({ detail }: { readonly detail: NotebookDetail }) {
  const texts = useTexts().learningMap
  const { notebook, reviewCount, learningGoal, recommendedStart, placement } = detail
  const notebookId = notebook.id
  const editGoal = () =>
    showLearningSheet(() => ({
      title: currentTranslations().learningMap.goal.title,
      children: <LearningGoalEditor notebookId={notebookId} goal={learningGoal} />,
    }))
  return (
    <section className={styles.card} data-testid="map-head">
      <LearningPageHeader title={notebook.title} subtitle={texts.due({ count: reviewCount })} />
      <div className={styles.steps}>
        {recommendedStart && (
          <FlowPrimaryButton
            label={texts.goOn}
            onPressed={() => void openSection({ notebookId, sectionId: recommendedStart })}
            data-testid="map-go-on"
          />
        )}
        <GlassActionButton
          label={texts.goal.title}
          height={48}
          cornerRadius={24}
          onPressed={() => void editGoal()}
          data-testid="map-goal"
        />
        {placement && (
          <GlassActionButton
            label={texts.placement}
            height={48}
            cornerRadius={24}
            onPressed={() => void openSection({ notebookId, ...placement, isPlacement: true })}
            data-testid="map-placement"
          />
        )}
      </div>
    </section>
  )
}
