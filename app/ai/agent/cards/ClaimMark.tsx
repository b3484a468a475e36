import { atom, useAtomValue } from 'jotai'
import { useEffect, useState } from 'react'
import { TabClaimRim } from '../../../design/surface/TabClaimRim.tsx'
import { pair, useTexts } from '../../../l10n/l10n.ts'
import { agentQuestionsProvider } from '../questions/agent_questions.ts'
import { endsWithReturn, isTakenByPerson } from '../questions/question_words.ts'
import {
  type AgentTabClaimPhase,
  agentTabClaimProvider,
  agentWorkspaceControllerProvider,
  phaseOf,
} from '../workspace/agent_workspace.ts'
import styles from './ClaimMark.module.css'
import { pictureWork } from './picture_work.ts'

/** So many moving glows would take every second frame from a machine without a graphics card. */
const areManyClaimed = atom((get) => get(agentWorkspaceControllerProvider).claims.size > 6)
/** As long as the glow takes to go. */
const fadeMs = 250

/** On a tab's card, as long as an assistant holds the tab: a glow round it, and what is being done there. */
export function ClaimMark({ tabId }: { readonly tabId: string }) {
  const claim = useAtomValue(agentTabClaimProvider(tabId))
  const isOneOfMany = useAtomValue(areManyClaimed)
  const question = useAtomValue(agentQuestionsProvider).find((each) => each.tabId === tabId)
  const isTheirs = question !== undefined && isTakenByPerson(question)
  const isAsked = question !== undefined && !endsWithReturn(question)
  const texts = useTexts().browser.tabOverview
  const [isGlowing, setGlowing] = useState(claim !== undefined)
  if (claim && !isGlowing) setGlowing(true)
  useEffect(() => (claim ? pictureWork(claim.tabId) : undefined), [claim])
  useEffect(() => {
    if (claim) return
    const end = setTimeout(() => setGlowing(false), fadeMs)
    return () => clearTimeout(end)
  }, [claim])
  if (!isGlowing) return undefined
  const phase = claim && phaseOf(claim)
  const labels: Record<AgentTabClaimPhase, string> = {
    preparing: texts.agentStatePreparing,
    acting: texts.agentStateActing,
    reading: texts.agentStateReading,
    waiting_user_takeover: isTheirs
      ? pair('由你操作，归还后助手继续', 'Yours until you return it')
      : texts.agentStateWaitingTakeover,
    idle_held: texts.agentStateIdleHeld,
  }
  const label = isAsked ? pair('等待你的回答', 'Waiting for you') : phase && labels[phase]
  const light = isAsked || phase === 'waiting_user_takeover' ? 'waiting' : 'working'
  // Colours alone don't tell everybody that it is their turn.
  const words = (!isAsked && claim?.actionText) || (light === 'waiting' ? label : undefined)
  return (
    <>
      {claim && words && (
        <span className={styles.band} data-testid={`agent-claim-action-${tabId}`}>
          <span>{words}</span>
        </span>
      )}
      <TabClaimRim
        light={phase && light}
        isStill={(phase === 'idle_held' && !isAsked) || isTheirs || isOneOfMany}
        role="img"
        aria-label={label}
        aria-hidden={phase === undefined}
        data-testid={`agent-tab-claim-glow-${tabId}`}
      />
    </>
  )
}
