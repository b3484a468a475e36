import { atom } from 'jotai'
import { Sparkles } from 'lucide-react'
import { siteOf } from '../../../../protocol/agent_sites.ts'
import { workspaceDestinationProvider } from '../../../browser/scene/scene.ts'
import { currentEntry } from '../../../browser/tabs/navigation_history.ts'
import { findTab } from '../../../browser/tabs/open_tabs.ts'
import { activeTabIdProvider } from '../../../browser/workspace/workspace.ts'
import { showBrowserToast } from '../../../design/overlays/toasts.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { apart } from '../../../l10n/writing_direction.ts'
import { store } from '../../../platform/store.ts'
import { agentQuestionsProvider, seenQuestionsProvider } from '../questions/agent_questions.ts'
import {
  type AgentPresentationRequest,
  agentWorkspaceController,
  agentWorkspaceControllerProvider,
} from '../workspace/agent_workspace.ts'
import { showTab } from './show_tab.ts'

/** The tab that the person looks at; none while they see the cards. */
export const tabInSightProvider = atom((get) =>
  get(workspaceDestinationProvider) === 'overview' ? undefined : get(activeTabIdProvider),
)
const requestProvider = atom((get) => get(agentWorkspaceControllerProvider).presentationRequest)

/** Beside a chat that says the same, a toast is soon in the way. */
const besideChatMs = 8000
const isSaidInChatProvider = atom((get) => {
  const seen = get(seenQuestionsProvider)
  const tabId = get(requestProvider)?.tabId
  return get(agentQuestionsProvider).some((question) => question.tabId === tabId && seen.has(question.id))
})

let shown: { readonly sequence: number; readonly remove: () => void } | undefined
let wayOut: ReturnType<typeof setTimeout> | undefined

/** An assistant has prepared a page: leads there, unless the person is there already. */
export function followPresentationRequests(): void {
  store.sub(requestProvider, follow)
  store.sub(tabInSightProvider, follow)
  store.sub(isSaidInChatProvider, followChat)
  follow()
}

function followChat(): void {
  clearTimeout(wayOut)
  if (store.get(isSaidInChatProvider)) wayOut = setTimeout(() => shown?.remove(), besideChatMs)
  else if (store.get(requestProvider)) {
    // It may have gone, and now nothing else says so.
    shown?.remove()
    shown = undefined
    follow()
  }
}

function follow(): void {
  const request = store.get(requestProvider)
  if (request && request.sequence === shown?.sequence && request.tabId !== store.get(tabInSightProvider))
    return
  shown?.remove()
  shown = undefined
  if (!request) return
  if (request.tabId === store.get(tabInSightProvider)) consume(request)
  else shown = { sequence: request.sequence, remove: show(request) }
}

function consume({ sequence }: AgentPresentationRequest): void {
  agentWorkspaceController.clearPresentationRequestBySequence(sequence)
}

function show(request: AgentPresentationRequest): () => void {
  const { agentPresentationPrompt, agentPresentationJump } = currentTranslations().browser.tabOverview
  const { tabId, sequence } = request
  const history = findTab(tabId)?.state.history
  const entry = history && currentEntry(history)
  // A page may call itself whatever it likes.
  const title = entry?.title?.trim()
  const place = [siteOf(entry?.url ?? ''), title && apart(title)].filter(Boolean).join(' · ')
  return showBrowserToast(Sparkles, [agentPresentationPrompt, place].filter(Boolean).join('\n'), {
    iconColour: 'var(--action)',
    testId: `agent-presentation-toast-${sequence}`,
    closeTestId: 'agent-presentation-dismiss-button',
    // The assistant waits as well.
    stays: true,
    onClosed: () => consume(request),
    action: {
      label: agentPresentationJump,
      testId: 'agent-presentation-jump-button',
      onPressed: () => {
        consume(request)
        void showTab(tabId)
      },
    },
  })
}
