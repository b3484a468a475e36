import { useAtomValue } from 'jotai'
import { TabClaimRim } from '../../design/surface/TabClaimRim.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import { agentTabClaimProvider } from '../agent/workspace/agent_workspace.ts'
import { useAdaptationOf } from './use_adaptation_of.ts'
import { isActive, statusOf } from './workbench/adaptation_entry.ts'
import { statusLine } from './workbench/status_line.ts'

/** On a tab's card, as long as its site is being adapted or waits for the person. */
export function AdaptationCardMark({ tabId }: { readonly tabId: string }) {
  const entry = useAdaptationOf(tabId)
  const isClaimed = useAtomValue(agentTabClaimProvider(tabId)) !== undefined
  const texts = useTexts()
  const status = entry && isActive(entry) ? statusOf(entry) : undefined
  if (!entry || isClaimed || status === undefined || status === 'failed') return null
  return (
    <TabClaimRim
      light={status === 'running' ? 'working' : 'waiting'}
      role="img"
      aria-label={statusLine(entry, texts)}
      data-testid={`adaptation-card-glow-${tabId}`}
    />
  )
}
