import { CircleX, Eye, Hand, Undo2 } from 'lucide-react'
import { tabMenu } from '../../../browser/overview/cards/tab_menu.ts'
import { openTab } from '../../../browser/scene/scene.ts'
import { sayFailure } from '../../../browser/workspace/workspace.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'
import {
  agentTabClaimProvider,
  agentWorkspaceController,
  isTabUnderAgentControl,
  phaseOf,
} from '../workspace/agent_workspace.ts'

const rowHeight = 44
const texts = () => currentTranslations().browser.tabOverview
const claimOf = (tabId: string) => store.get(agentTabClaimProvider(tabId))
const isWaiting = (tabId: string) => {
  const claim = claimOf(tabId)
  return claim !== undefined && phaseOf(claim) === 'waiting_user_takeover'
}

/** What the menu was opened for may have changed before somebody chooses. */
async function takeOverOrReturn(tabId: string): Promise<void> {
  if (!claimOf(tabId)) return
  await sayFailure(
    isWaiting(tabId)
      ? agentWorkspaceController.returnClaim(tabId)
      : agentWorkspaceController.takeOverClaim(tabId),
  )
}

tabMenu.add('agentClaim', (tabId) => {
  const control = isWaiting(tabId)
    ? { title: texts().agentActionReturn, icon: Undo2 }
    : { title: texts().agentActionTakeover, icon: Hand }
  return [
    ...(isTabUnderAgentControl(tabId)
      ? [
          {
            id: `agent-claim-spectate-${tabId}`,
            title: texts().agentActionSpectate,
            icon: Eye,
            rowHeight,
            onSelected: () => openTab(tabId),
          },
        ]
      : []),
    ...(claimOf(tabId)
      ? [
          {
            id: `agent-claim-control-${tabId}`,
            ...control,
            rowHeight,
            onSelected: () => takeOverOrReturn(tabId),
          },
        ]
      : []),
  ]
})

tabMenu.add('agentRelease', (tabId) =>
  claimOf(tabId)
    ? [
        { id: 'agent-claim-release-divider', kind: 'divider', rowHeight: 13 },
        {
          id: `agent-claim-release-${tabId}`,
          title: texts().agentActionRelease,
          icon: CircleX,
          rowHeight,
          destructive: true,
          onSelected: () => sayFailure(agentWorkspaceController.releaseClaim(tabId)),
        },
      ]
    : [],
)
