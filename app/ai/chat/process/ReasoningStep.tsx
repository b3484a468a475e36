import { ChevronRight } from 'lucide-react'
import { useState } from 'react'
import { MarkdownTextView } from '../../../design/markdown/MarkdownTextView.tsx'
import { RevealOnExpand } from '../../../design/motion/components/RevealOnExpand.tsx'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import styles from './ReasoningStep.module.css'
import { ShimmerStatusText } from './ShimmerStatusText.tsx'
import { condenseReasoningText, extractStepTitle } from './step_title.ts'

interface ReasoningStepProps {
  readonly text: string
  readonly isCurrent: boolean
}

/** A thought by its title, and the whole of it for whoever asks. */
export function ReasoningStep({ text, isCurrent }: ReasoningStepProps) {
  const { thinking, reasoning } = useTexts().conversation.agentTimeline
  const [isOpen, setIsOpen] = useState(false)
  const { title = isCurrent ? thinking : reasoning, body } = extractStepTitle(text, !isCurrent)
  const hasBody = body !== ''
  return (
    <>
      <span aria-hidden className={styles.dot} data-current={isCurrent || undefined} />
      <div className={styles.step}>
        <PressableBox
          className={styles.head}
          aria-expanded={hasBody ? isOpen : undefined}
          data-testid="conversation-reasoning-toggle"
          onTap={hasBody ? () => setIsOpen(!isOpen) : undefined}
        >
          <ShimmerStatusText text={title} isActive={isCurrent} />
          {hasBody && <ChevronRight aria-hidden size={12} className={styles.chevron} />}
        </PressableBox>
        {isCurrent && hasBody && !isOpen && <ReasoningTailPreview text={body} />}
        <RevealOnExpand isOpen={isOpen && hasBody}>
          <div className={styles.body}>
            <MarkdownTextView
              text={body}
              fontSize={13}
              isGrowing={isCurrent}
              colour="var(--secondary-foreground)"
            />
          </div>
        </RevealOnExpand>
      </div>
    </>
  )
}

/** The last lines of a thought that goes on. */
function ReasoningTailPreview({ text }: { readonly text: string }) {
  const shown = condenseReasoningText(text)
  return shown && <div className={styles.preview}>{shown}</div>
}
