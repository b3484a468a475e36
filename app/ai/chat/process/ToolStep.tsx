import { ArrowUpRight, ChevronRight } from 'lucide-react'
import { useState } from 'react'
import type { AgentToolOperation } from '../../../../protocol/agent_tools.ts'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import { useOpenLinkFromChat } from '../messages/chat_host.ts'
import { shortenUrlsForDisplay } from './display_urls.ts'
import { PulsingStatusIcon } from './PulsingStatusIcon.tsx'
import { ShimmerStatusText } from './ShimmerStatusText.tsx'
import styles from './ToolStep.module.css'
import { describeAgentToolCall, describeToolActivity } from './tool_call_display.ts'
import { Unfolding } from './Unfolding.tsx'

interface ToolStepProps {
  readonly operation: AgentToolOperation
  readonly isCurrent: boolean
}

/** What a tool was asked, and what came of it. */
export function ToolStep({ operation, isCurrent }: ToolStepProps) {
  const texts = useTexts()
  const { state, activities = [], toolName } = operation
  const { icon, title, detail, colour } = describeAgentToolCall(operation, texts)
  const isActive = isCurrent && state.tag === 'started'
  const lines = activities
    .map((activity) => ({
      text: shortenUrlsForDisplay(describeToolActivity(activity, texts.conversation.tool)),
      link: webAddressOf(activity.target),
    }))
    // The only thing done is the title already.
    .filter(({ text, link }) => link !== undefined || text !== title)
  if (lines.length === 0 && detail !== '' && state.tag !== 'failed')
    lines.push({ text: detail, link: undefined })
  return (
    <>
      <PulsingStatusIcon icon={icon} colour={colour} isActive={isActive} />
      <div className={styles.step}>
        <div className={styles.title}>
          <ShimmerStatusText text={title} isActive={isActive} />
        </div>
        {lines.map(({ text, link }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: what a tool has done has nothing but its order
          <SourceLinkChip key={index} text={text} link={link} />
        ))}
        {state.tag === 'failed' && <FailedCall toolName={toolName} reason={state.error} />}
      </div>
    </>
  )
}

function webAddressOf(target: string | undefined): string | undefined {
  const url = target === undefined ? undefined : URL.parse(target)
  return url && /^https?:$/.test(url.protocol) ? url.href : undefined
}

function SourceLinkChip({ text, link }: { readonly text: string; readonly link: string | undefined }) {
  const openLink = useOpenLinkFromChat()
  if (link === undefined)
    return (
      <div className={styles.chip}>
        <span>{text}</span>
      </div>
    )
  return (
    <PressableBox className={styles.chip} onTap={() => openLink(link)}>
      <span>{text}</span>
      <ArrowUpRight aria-hidden size={11} />
    </PressableBox>
  )
}

function FailedCall({ toolName, reason }: { readonly toolName: string; readonly reason: string }) {
  const texts = useTexts().conversation.tool.status
  const [isOpen, setIsOpen] = useState(false)
  return (
    <div>
      <PressableBox className={styles.failure} aria-expanded={isOpen} onTap={() => setIsOpen(!isOpen)}>
        <span>{texts.namedToolFailed({ tool: toolName })}</span>
        <ChevronRight aria-hidden size={12} />
      </PressableBox>
      <Unfolding isOpen={isOpen}>
        <div className={styles.reason}>{reason}</div>
      </Unfolding>
    </div>
  )
}
