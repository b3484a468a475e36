import { FastForward, Lightbulb } from 'lucide-react'
import { useRef, useState } from 'react'
import type { SectionFollowup } from '../../../protocol/learning/blocks.ts'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import { useBusyAction } from '../home/use_busy_action.ts'
import { useLostFocus } from '../kit/use_lost_focus.ts'
import { learningRepository } from '../learning_repository.ts'
import { SectionCard, type SectionCardProps } from '../lessons/section_card/SectionCard.tsx'

interface OpenFollowupsProps extends Omit<SectionCardProps, 'block' | 'onDone'> {
  /** It offers and shows its own. */
  readonly currentBlock: string
}

/** What earlier answers have asked for, and nobody has finished: one after the other. */
export function OpenFollowups({ currentBlock, ...card }: OpenFollowupsProps) {
  const texts = useTexts().sectionStudy
  const { section, window } = card
  const [isBusy, run] = useBusyAction()
  /** Its last answer closes it, and the person has yet to read what came of that. */
  const [held, setHeld] = useState<SectionFollowup>()
  const isElsewhere = ({ triggerBlockId }: { readonly triggerBlockId: string }) =>
    triggerBlockId !== currentBlock
  const active = window.activeFollowups.filter(
    (each) => isElsewhere(each) && each.triggerSubmissionId !== held?.triggerSubmissionId,
  )
  const followup = held ?? active[0]
  if (followup)
    return (
      <Followup
        key={followup.triggerSubmissionId}
        {...card}
        followup={followup}
        onJudged={() => setHeld(followup)}
        onDone={() => setHeld(undefined)}
      />
    )
  const next = window.pendingFollowups.find(isElsewhere)
  if (!next) return undefined
  const start = () =>
    run(() => learningRepository.startFollowup(section, next.triggerBlockId, next.triggerSubmissionId))
  return (
    <GlassActionButton
      icon={Lightbulb}
      label={texts.resumeFollowup}
      width="100%"
      height={56}
      cornerRadius={28}
      onPressed={isBusy ? undefined : () => void start()}
      data-testid="section-followup"
    />
  )
}

interface FollowupProps extends Omit<SectionCardProps, 'block'> {
  readonly followup: SectionFollowup
  readonly onJudged: () => void
}

function Followup({ followup, onJudged, onDone, ...card }: FollowupProps) {
  const texts = useTexts().sectionStudy
  const { items, triggerBlockId } = followup
  const [isBusy, run] = useBusyAction()
  const [at, setAt] = useState(() =>
    Math.max(
      0,
      items.findIndex(({ id }) => !card.window.completedBlocks.includes(id)),
    ),
  )
  const item = items[at]
  const box = useRef<HTMLDivElement>(null)
  const followFocus = useLostFocus(() => box.current?.querySelector<HTMLElement>('article'))
  if (!item) return undefined
  return (
    <div {...followFocus} ref={box}>
      <SectionCard
        {...card}
        key={item.id}
        block={item}
        isFollowup
        onPaceModeChanged={(mode) => {
          onJudged()
          card.onPaceModeChanged?.(mode)
        }}
        onDone={() => (at + 1 < items.length ? setAt(at + 1) : onDone())}
      />
      <GlassActionButton
        icon={FastForward}
        label={texts.skipFollowup}
        width="100%"
        height={48}
        background="transparent"
        onPressed={
          isBusy
            ? undefined
            : async () => {
                await run(() => learningRepository.dismissFollowup(card.section, triggerBlockId))
                onDone()
              }
        }
        data-testid="section-skip"
      />
    </div>
  )
}
