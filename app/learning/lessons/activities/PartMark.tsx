import { Check, X } from 'lucide-react'
import { useTexts } from '../../../l10n/l10n.ts'
import styles from './PartMark.module.css'

interface PartMarkProps {
  /** None before there is an answer. */
  readonly isRight: boolean | undefined
}

/** Whether one part of an answer was right. */
export function PartMark({ isRight }: PartMarkProps) {
  const texts = useTexts().unitStudy
  if (isRight === undefined) return undefined
  const Icon = isRight ? Check : X
  return (
    <span
      role="img"
      aria-label={isRight ? texts.partRight : texts.partWrong}
      className={styles.mark}
      data-right={isRight || undefined}
    >
      <Icon aria-hidden size={15} strokeWidth={3} />
    </span>
  )
}
