import { atom } from 'jotai'
import { CircleHelp, Hand } from 'lucide-react'
import type { AgentQuestion } from '../../../../protocol/agent_questions.ts'
import { openTab } from '../../../browser/scene/scene.ts'
import { leadBack, sayFailure } from '../../../browser/workspace/workspace.ts'
import { showBrowserToast } from '../../../design/overlays/toasts.ts'
import { currentTranslations, pair } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'
import { adaptPageInFront } from '../../adaptation/open_adaptation.ts'
import { showChat } from '../../chat/chat.tsx'
import { bringLastStepIntoSight } from '../pages/last_steps.ts'
import { agentQuestionsProvider, markVisited, seenQuestionsProvider } from '../questions/agent_questions.ts'
import { endsWithReturn, partOfPerson, wordsOf } from '../questions/question_words.ts'
import { agentWorkspaceController } from '../workspace/agent_workspace.ts'
import { tabInSightProvider } from './presentation_toast.ts'
import { takeRoomBelowPage } from './room_below_page.ts'
import { showTab } from './show_tab.ts'

/** A chat that opens, or a card that comes into it, has this long to show the question itself. */
const patienceMs = 500

const closedIdsProvider = atom<ReadonlySet<string>>(new Set<string>())
const unseenProvider = atom((get) => {
  const seen = get(seenQuestionsProvider)
  return get(agentQuestionsProvider).filter(({ id }) => !seen.has(id))
})
/** Those that a toast tells of. Where a tab is to be returned, only while the person is in it. */
const toldProvider = atom((get) => {
  const closedIds = get(closedIdsProvider)
  const tabId = get(tabInSightProvider)
  return get(unseenProvider).filter(
    (question) => !closedIds.has(question.id) && (!endsWithReturn(question) || question.tabId === tabId),
  )
})
/** Nothing else on the screen says so. */
export const silentQuestionCountProvider = atom(
  (get) => get(unseenProvider).length - get(toldProvider).length,
)

let timer: ReturnType<typeof setTimeout> | undefined
let shown: { readonly id: string; readonly remove: () => void } | undefined

/** With the chat closed, leads to what an assistant waits for. */
export function followUnseenQuestions(): void {
  store.sub(toldProvider, follow)
  follow()
}

function follow(): void {
  const [question] = store.get(toldProvider)
  if (shown && shown.id === question?.id) return
  clearTimeout(timer)
  shown?.remove()
  shown = undefined
  if (!question) return
  timer = setTimeout(() => {
    shown = { id: question.id, remove: show(question) }
  }, patienceMs)
}

function show(question: AgentQuestion): () => void {
  const { id, threadId, tabId = '' } = question
  const options = {
    testId: 'agent-question-toast',
    closeTestId: 'agent-question-toast-close',
    stays: true,
    onClosed: () => store.set(closedIdsProvider, (closed) => new Set([...closed, id])),
  }
  if (endsWithReturn(question)) {
    markVisited(id)
    const letRoomGo = takeRoomBelowPage()
    void bringLastStepIntoSight(tabId)
    const remove = showBrowserToast(Hand, partOfPerson(question), {
      ...options,
      isBelowPage: true,
      iconColour: '#f07a4b',
      action: {
        label: wordsOf(question).yes,
        testId: 'agent-question-toast-return',
        decides: true,
        onPressed: async () => {
          if (await sayFailure(agentWorkspaceController.returnClaim(tabId))) await leadBack(tabId, openTab)
        },
      },
    })
    return () => {
      remove()
      letRoomGo()
    }
  }
  const { agentPresentationJump: label } = currentTranslations().browser.tabOverview
  return showBrowserToast(
    CircleHelp,
    `${pair('助手有个问题', 'The assistant asks')}\n${wordsOf(question).title}`,
    {
      ...options,
      iconColour: 'var(--action)',
      action: {
        label,
        testId: 'agent-question-toast-view',
        onPressed: () => void (question.kind === 'runPageCode' ? showWorkbench(tabId) : showChat(threadId)),
      },
    },
  )
}

/** The conversation about a page stands beside it. */
async function showWorkbench(tabId: string): Promise<void> {
  await showTab(tabId)
  adaptPageInFront()
}
