import { useAtomValue, useSetAtom } from 'jotai'
import type { ReactNode } from 'react'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { Spinner } from '../../design/pieces/Spinner.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import type { LearningReadProvider } from '../learning_reads.ts'
import styles from './LearningAsyncView.module.css'

interface LearningAsyncViewProps<T> {
  readonly provider: LearningReadProvider<T>
  readonly children: (value: T) => ReactNode
}

/** What was read last stays on the screen while it is read again, also when that fails. */
export function LearningAsyncView<T>({ provider, children }: LearningAsyncViewProps<T>) {
  const texts = useTexts().learningHome
  const { value, error } = useAtomValue(provider)
  const readAgain = useSetAtom(provider)
  if (value !== undefined) return children(value)
  if (error === undefined)
    return (
      <div className={styles.reading}>
        <Spinner size={20} />
        <span>{texts.reading}</span>
      </div>
    )
  return (
    <div role="alert" className={styles.failure} data-testid="learning-unreadable">
      <span>{texts.unreadable}</span>
      <GlassActionButton
        label={texts.retry}
        onPressed={() => void readAgain()}
        data-testid="read-learning-again"
      />
    </div>
  )
}
