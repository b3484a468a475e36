import { Circle, CircleCheck } from 'lucide-react'
import { useId } from 'react'
import { MarkdownTextView } from '../../design/markdown/MarkdownTextView.tsx'
import { InsetDividerLine } from '../../design/pieces/dividers.tsx'
import { LearningListRow } from './LearningListRow.tsx'
import styles from './SingleChoiceCard.module.css'

interface SingleChoiceCardProps {
  /** Markdown, as are the options. */
  readonly prompt: string
  readonly options: readonly { readonly id: string; readonly text: string }[]
  readonly selectedId?: string | undefined
  readonly isEnabled?: boolean
  readonly onSelected: (id: string) => void
}

/** A question with one answer among several. */
export function SingleChoiceCard({
  prompt,
  options,
  selectedId,
  isEnabled = true,
  onSelected,
}: SingleChoiceCardProps) {
  const promptId = useId()
  return (
    // biome-ignore lint/a11y/useSemanticElements: the legend of a fieldset can't stand above its card
    <div role="group" aria-labelledby={promptId} className={styles.question}>
      <div id={promptId}>
        <MarkdownTextView text={prompt} />
      </div>
      <div className={styles.card}>
        {options.map(({ id, text }, index) => (
          <div key={id}>
            {index > 0 && <InsetDividerLine startInset={18} />}
            <LearningListRow
              title={<MarkdownTextView text={text} />}
              trailing={
                id === selectedId ? (
                  <CircleCheck aria-hidden size={22} className={styles.chosen} />
                ) : (
                  <Circle aria-hidden size={22} className={styles.other} />
                )
              }
              isSelected={id === selectedId}
              onTap={isEnabled ? () => onSelected(id) : undefined}
              data-testid={`choice-${id}`}
            />
          </div>
        ))}
      </div>
    </div>
  )
}
