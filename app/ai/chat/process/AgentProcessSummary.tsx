import { useAtomValue } from 'jotai'
import { ChevronRight, CircleAlert, CircleCheck, CircleStop } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { FollowedExecution } from '../../../../protocol/agent_threads.ts'
import { RevealOnExpand, SlideReveal } from '../../../design/motion/components/RevealOnExpand.tsx'
import { Spinner } from '../../../design/pieces/Spinner.tsx'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import { pair, useTexts } from '../../../l10n/l10n.ts'
import { agentQuestionsProvider } from '../../agent/questions/agent_questions.ts'
import type { ConversationViewModel } from '../conversation/conversation_view_model.ts'
import type { ConversationItem } from '../messages/timeline.ts'
import styles from './AgentProcessSummary.module.css'
import { ProcessStepRow } from './ProcessStepRow.tsx'
import { formatStepDuration, type ProcessSummary, summarizeProcess } from './process_summary.ts'
import { ShimmerStatusText } from './ShimmerStatusText.tsx'

interface AgentProcessSummaryProps {
  readonly steps: readonly ConversationItem[]
  readonly run: FollowedExecution | undefined
  readonly isWorking: boolean
  readonly conversation: ConversationViewModel
}

/** What an assistant thinks and does before it answers: open while it works, one line afterwards. */
export function AgentProcessSummary({ steps, run, isWorking, conversation }: AgentProcessSummaryProps) {
  const texts = useTexts()
  const [isUnfolded, setIsOpen] = useState(isWorking)
  const [was, setWas] = useState({ isWorking, hasFoldedItself: false })
  if (was.isWorking !== isWorking) {
    setWas({ isWorking, hasFoldedItself: was.hasFoldedItself || !isWorking })
    // Whoever reads the words between two tools doesn't want them to jump each time.
    setIsOpen(isWorking && !was.hasFoldedItself)
  }
  const [firstIds] = useState(() => new Set(steps.map(({ id }) => id)))
  const callIds = steps.map(toolCallIdOf)
  const asks = useAtomValue(agentQuestionsProvider).some(({ toolCallId }) => callIds.includes(toolCallId))
  // Nobody answers what they can't see.
  const isOpen = isUnfolded || asks
  const { state, ...summary } = summarizeProcess({ steps, run, isWorking }, texts)
  const text = asks ? pair('等待你的回答', 'Waiting for you') : summary.text
  return (
    <section className={styles.card} data-working={isWorking || undefined}>
      <PressableBox
        className={styles.head}
        borderRadius={18}
        aria-expanded={isOpen}
        data-testid="conversation-process-toggle"
        onTap={() => setIsOpen(!isOpen)}
      >
        <StateIcon state={state} />
        <ShimmerStatusText text={text} isActive={isWorking} />
        {isWorking && run && <ElapsedTime sinceMs={run.startedAtMs} />}
        <ChevronRight aria-hidden size={14} className={styles.chevron} />
      </PressableBox>
      <RevealOnExpand isOpen={isOpen}>
        <div className={styles.steps}>
          {steps.map((step) => (
            <SlideReveal key={step.id} plays={isWorking && !firstIds.has(step.id)}>
              <ProcessStepRow
                step={step}
                isCurrent={isWorking && step === steps.at(-1)}
                task={run?.childExecutions.find(({ toolCallId }) => toolCallId === toolCallIdOf(step))}
                conversation={conversation}
              />
            </SlideReveal>
          ))}
        </div>
      </RevealOnExpand>
    </section>
  )
}

function StateIcon({ state }: Pick<ProcessSummary, 'state'>) {
  if (state === 'working') return <Spinner size={14} />
  const Icon = { done: CircleCheck, stopped: CircleStop, failed: CircleAlert }[state]
  return <Icon aria-hidden size={15} data-state={state} />
}

function toolCallIdOf(step: ConversationItem): string | undefined {
  return step.tag === 'tool' ? step.operation.toolCallId : undefined
}

function ElapsedTime({ sinceMs }: { readonly sinceMs: number }) {
  const texts = useTexts()
  const [nowMs, setNowMs] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNowMs(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [])
  return <span className={styles.time}>{formatStepDuration(nowMs - sinceMs, texts)}</span>
}
