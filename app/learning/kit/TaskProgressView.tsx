import { Circle, CircleAlert, CircleCheck, CircleEllipsis, type LucideIcon } from 'lucide-react'
import { useState } from 'react'
import type { LearningTask, LearningTaskItem, LearningTaskStage } from '../../../protocol/learning/tasks.ts'
import { SlideReveal } from '../../design/motion/components/RevealOnExpand.tsx'
import { currentTranslations, useTexts } from '../../l10n/l10n.ts'
import { LearningProgressBar } from './LearningProgressBar.tsx'
import styles from './TaskProgressView.module.css'

/** How far the work on a path or a level is, and through which stages it goes. */
export function TaskProgressView({ task }: { readonly task: LearningTask | undefined }) {
  const texts = useTexts().notebookDetail.flow
  const [isAwaited] = useState(task === undefined)
  if (!task) return <LearningProgressBar />
  const percent = Math.min(Math.max(task.progress, 0), 100)
  return (
    <div>
      <LearningProgressBar value={percent / 100} label={texts.compilingTitle} />
      <SlideReveal plays={isAwaited}>
        <p className={styles.percent}>{texts.compileProgress({ percent })}</p>
        <ul className={styles.stages}>
          {task.items.map((item) => (
            <LearningBuildStageRow key={item.stage} item={item} />
          ))}
        </ul>
      </SlideReveal>
    </div>
  )
}

const icons: Readonly<Record<LearningTaskItem['status'], LucideIcon>> = {
  completed: CircleCheck,
  skipped: CircleCheck,
  running: CircleEllipsis,
  failed: CircleAlert,
  pending: Circle,
}

function LearningBuildStageRow({ item }: { readonly item: LearningTaskItem }) {
  const { stage, status, completedCount, totalCount } = item
  const texts = useTexts().notebookDetail.flow
  const isDone = status === 'completed' || status === 'skipped'
  const Icon = icons[status]
  return (
    <li className={styles.stage} data-status={status} data-testid={`stage-${stage}`}>
      <Icon aria-hidden size={18} data-done={isDone || undefined} />
      <span className={styles.name}>{nameOfStage(stage)}</span>
      <span className={styles.count}>
        {isDone ? texts.completed : totalCount > 0 && `${completedCount} / ${totalCount}`}
      </span>
    </li>
  )
}

function nameOfStage(stage: LearningTaskStage): string {
  const texts = currentTranslations().notebookDetail.flow
  return texts[`stage${stage.charAt(0).toUpperCase()}${stage.slice(1)}` as 'stageMap']
}
