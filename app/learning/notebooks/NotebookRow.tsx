import { ChevronRight } from 'lucide-react'
import type { LearningNotebook } from '../../../protocol/learning/notebooks.ts'
import { LetterAvatar } from '../../design/pieces/LetterAvatar.tsx'
import { PressableBox } from '../../design/press/PressableBox.tsx'
import { monogramLetterOf } from './monogram.ts'
import styles from './NotebookRow.module.css'

interface NotebookRowProps {
  readonly notebook: LearningNotebook
  readonly onTap: () => void
  readonly 'data-testid': string
}

/** A notebook in a list of them. */
export function NotebookRow({ notebook: { name }, ...rest }: NotebookRowProps) {
  return (
    <PressableBox {...rest} className={styles.row} borderRadius={20}>
      <span className={styles.avatar}>
        <LetterAvatar letters={monogramLetterOf(name)} size={40} />
      </span>
      <span className={styles.name}>{name}</span>
      <ChevronRight aria-hidden size={14} className={styles.arrow} />
    </PressableBox>
  )
}
