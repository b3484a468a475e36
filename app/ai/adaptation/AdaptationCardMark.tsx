import { atom, useAtomValue } from 'jotai'
import { useMemo } from 'react'
import { browserTabProvider } from '../../browser/tabs/open_tabs.ts'
import { effectiveUrl } from '../../browser/tabs/tab_state.ts'
import { TabClaimRim } from '../../design/surface/TabClaimRim.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import { agentTabClaimProvider } from '../agent/workspace/agent_workspace.ts'
import { isActive, statusOf } from './workbench/adaptation_entry.ts'
import { statusLine } from './workbench/status_line.ts'
import { adaptationOfProvider } from './workbench/workbench.ts'

/** On a tab's card, as long as its site is being adapted or waits for the person. */
export function AdaptationCardMark({ tabId }: { readonly tabId: string }) {
  const url = useAtomValue(
    useMemo(() => atom((get) => effectiveUrl(get(browserTabProvider(tabId)))), [tabId]),
  )
  const entry = useAtomValue(adaptationOfProvider)(tabId, url)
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
