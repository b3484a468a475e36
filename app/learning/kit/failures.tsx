import { CircleAlert, RotateCw } from 'lucide-react'
import { AgentThreadError } from '../../../protocol/errors.ts'
import type { LearningTaskFailure } from '../../../protocol/learning/tasks.ts'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { Phrase } from '../../design/pieces/Phrase.tsx'
import { describeErrorForUser } from '../../l10n/error_messages.ts'
import { currentTranslations, pair, useTexts } from '../../l10n/l10n.ts'
import styles from './failures.module.css'

/** Beside what is there: the last thing that was tried did not work. */
export function FlowErrorLine({ error }: { readonly error: unknown }) {
  const texts = useTexts().notebookDetail.flow
  return (
    <p role="alert" className={styles.line} data-testid="learning-error">
      <CircleAlert aria-hidden size={18} />
      <span>{texts.error({ error: describeErrorForUser(error) })}</span>
    </p>
  )
}

const longestMessage = 200

/** Why the model has not made a path or a level: often it is the key or the credit. */
export function TaskFailureLine({ failure }: { readonly failure: LearningTaskFailure }) {
  return (
    <p role="alert" className={styles.line} data-testid="learning-task-failure">
      <CircleAlert aria-hidden size={18} />
      <span>{reasonOf(failure)}</span>
    </p>
  )
}

export function reasonOf({ code, message }: LearningTaskFailure): string {
  if (code === 'modelLimitExceeded')
    return pair(
      '这部分资料超出了模型的处理上限，请换用上限更大的模型。',
      'This part of the material is too long for the model. Choose one with a higher limit.',
    )
  // The model has found nothing to learn.
  if (code === 'completion') return currentTranslations().notebookDetail.flow.pathEmpty
  if (code === 'persistence')
    return pair(
      '无法保存结果，请检查磁盘空间后重试。',
      'The result could not be saved. Check the free space on your disk and try again.',
    )
  // Some providers send back all that they were asked.
  const short = message.length > longestMessage ? `${message.slice(0, longestMessage)}…` : message
  return describeErrorForUser(AgentThreadError.of.executionFailed({ failure: { code, message: short } }))
}

interface LoadFailureViewProps {
  readonly error: unknown
  readonly onRetry: () => void
}

/** In place of what could not be read. */
export function LoadFailureView({ error, onRetry }: LoadFailureViewProps) {
  const texts = useTexts().notebookDetail
  return (
    <div role="alert" className={styles.view} data-testid="learning-load-failed">
      <CircleAlert aria-hidden size={40} />
      <p>
        <Phrase>{texts.loadFailed({ error: describeErrorForUser(error) })}</Phrase>
      </p>
      <GlassActionButton icon={RotateCw} label={texts.homeRetry} onPressed={onRetry} />
    </div>
  )
}
