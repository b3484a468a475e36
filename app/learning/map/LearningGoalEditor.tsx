import { useState } from 'react'
import { LearningGoal } from '../../../protocol/learning/service.ts'
import { SegmentedTabStrip } from '../../design/controls/SegmentedTabStrip.tsx'
import { SettingsTextFieldBox } from '../../design/form/SettingsTextFieldBox.tsx'
import { useDismissEnclosingSheet } from '../../design/overlays/sheet_scope.ts'
import { ValueSlider } from '../../design/pieces/ValueSlider.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import { FlowPrimaryButton } from '../kit/flow_buttons.tsx'
import { learningRepository } from '../learning_repository.ts'
import styles from './LearningGoalEditor.module.css'

interface LearningGoalEditorProps {
  readonly notebookId: string
  readonly goal: LearningGoal
}

const [leastMinutes, usualMinutes, mostMinutes, stepMinutes] = [10, 25, 120, 5]

/** What somebody learns for, and how much time they have. */
export function LearningGoalEditor({ notebookId, goal }: LearningGoalEditorProps) {
  const texts = useTexts().learningMap.goal
  const dismiss = useDismissEnclosingSheet()
  const exam = goal.tag === 'examPrep' ? goal : undefined
  const [isExam, setIsExam] = useState(exam !== undefined)
  const [minutes, setMinutes] = useState(() =>
    Math.min(Math.max(exam?.dailyBudgetMinutes ?? usualMinutes, leastMinutes), mostMinutes),
  )
  const [date, setDate] = useState(exam?.targetDate ?? '')
  const [isSaving, setIsSaving] = useState(false)
  const [failure, setFailure] = useState<string>()

  const save = async () => {
    const targetDate = isExam ? dateFrom(date) : undefined
    if (targetDate === 'unclear') return setFailure(texts.unclearDate)
    if (targetDate !== undefined && new Date(`${targetDate}T23:59:59`) < new Date())
      return setFailure(texts.pastDate)
    setIsSaving(true)
    setFailure(undefined)
    const { outcome } = await learningRepository.setLearningGoal(
      notebookId,
      isExam
        ? LearningGoal.of.examPrep({ dailyBudgetMinutes: Math.round(minutes), targetDate })
        : LearningGoal.of.explore(),
    )
    setIsSaving(false)
    if (outcome === 'success') await dismiss()
    else setFailure(texts.failed)
  }
  return (
    <div className={styles.editor} data-testid="learning-goal-editor">
      <SegmentedTabStrip
        label={texts.title}
        segments={[
          { label: texts.explore, key: 'goal-explore' },
          { label: texts.exam, key: 'goal-exam' },
        ]}
        selectedIndex={isExam ? 1 : 0}
        onChanged={isSaving ? undefined : (index) => setIsExam(index === 1)}
      />
      {isExam && (
        <fieldset disabled={isSaving} className={styles.exam}>
          <p>{texts.minutesADay({ minutes: Math.round(minutes) })}</p>
          <ValueSlider
            value={minutes}
            onChanged={setMinutes}
            min={leastMinutes}
            max={mostMinutes}
            divisions={(mostMinutes - leastMinutes) / stepMinutes}
            semanticLabel={texts.dailyTime}
            isDisabled={isSaving}
            data-testid="goal-minutes"
          />
          <SettingsTextFieldBox
            value={date}
            onChanged={(written) => {
              setDate(written)
              setFailure(undefined)
            }}
            placeholder={texts.date}
            label={texts.date}
            data-testid="goal-date"
          />
        </fieldset>
      )}
      {failure && (
        <p role="alert" className={styles.error}>
          {failure}
        </p>
      )}
      <FlowPrimaryButton
        label={isSaving ? texts.saving : texts.save}
        onPressed={isSaving ? undefined : () => void save()}
        data-testid="save-goal"
      />
    </div>
  )
}

/** However somebody puts it, as long as the year comes first: else nobody knows which number is the month. */
function dateFrom(written: string): string | 'unclear' | undefined {
  if (written.trim() === '') return undefined
  const [, year, month = '', day = ''] =
    /^(\d{4})\s*[-/.年 ]\s*(\d{1,2})\s*[-/.月 ]\s*(\d{1,2})\s*日?$/.exec(written.trim()) ?? []
  return year ? `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}` : 'unclear'
}
