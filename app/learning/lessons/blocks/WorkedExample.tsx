import { Check, ChevronDown, Lock } from 'lucide-react'
import { RevealOnExpand } from '../../../design/motion/components/RevealOnExpand.tsx'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import type { BlockKind, BlockViewProps } from './block_kind.ts'
import { SerifText, SerifTitle, StateTag } from './block_parts.tsx'
import styles from './WorkedExample.module.css'

interface WorkedExampleDraft {
  readonly revealed: number
  /** Revealed ones that are folded away. */
  readonly folded: readonly number[]
}

export const fadedWorkedExample: BlockKind<'fadedWorkedExample', WorkedExampleDraft> = {
  start: () => ({ revealed: 0, folded: [] }),
  View: WorkedExample,
}

/** Steps to think through: each opens once the person has thought about it. */
function WorkedExample({
  content: { title, problem, steps },
  draft: { revealed, folded },
  change,
  record,
}: BlockViewProps<'fadedWorkedExample', WorkedExampleDraft>) {
  const texts = useTexts().sectionStudy
  const tap = (index: number) => {
    record('revealStep', { index })
    if (index === revealed) change({ revealed: index + 1 })
    else if (folded.includes(index)) change({ folded: folded.filter((each) => each !== index) })
    else change({ folded: [...folded, index] })
  }
  return (
    <>
      <SerifTitle text={title} />
      <SerifText text={problem} />
      <div className={styles.steps}>
        {steps.map(({ label, prompt, detail }, index) => {
          const isRevealed = index < revealed
          const isCurrent = index === revealed
          return (
            <PressableBox
              // biome-ignore lint/suspicious/noArrayIndexKey: a step is its place
              key={index}
              className={styles.step}
              borderRadius={16}
              data-revealed={isRevealed || undefined}
              data-testid={`card-step-${index}`}
              aria-expanded={isRevealed && !folded.includes(index)}
              onTap={isRevealed || isCurrent ? () => tap(index) : undefined}
            >
              <span className={styles.head}>
                <b>{label}</b>
                <State isRevealed={isRevealed} isCurrent={isCurrent} />
              </span>
              <SerifText text={prompt} />
              <RevealOnExpand isOpen={isRevealed && !folded.includes(index)}>
                <div className={styles.detail}>
                  <SerifText text={detail} />
                </div>
              </RevealOnExpand>
              {isCurrent && (
                <span className={styles.hint}>
                  <ChevronDown aria-hidden size={15} />
                  {texts.revealHint}
                </span>
              )}
            </PressableBox>
          )
        })}
      </div>
    </>
  )
}

function State({ isRevealed, isCurrent }: { readonly isRevealed: boolean; readonly isCurrent: boolean }) {
  const texts = useTexts().sectionStudy
  if (isRevealed)
    return (
      <StateTag tint="sage">
        <Check aria-hidden size={13} />
        {texts.stepRevealed}
      </StateTag>
    )
  if (isCurrent) return <StateTag tint="ochre">{texts.stepCurrent}</StateTag>
  return (
    <StateTag tint="ochre">
      <Lock aria-hidden size={12} />
      {texts.stepLocked}
    </StateTag>
  )
}
