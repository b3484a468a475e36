import { atom } from 'jotai'
import { CircleHelp, Hand } from 'lucide-react'
import type { AgentQuestion } from '../../../../protocol/agent_questions.ts'
import { sayFailure } from '../../../browser/overview/overview_commands.ts'
import { showBrowserToast } from '../../../design/overlays/toasts.ts'
import { currentTranslations, pair } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'
import { showChat } from '../../chat/chat.tsx'
import { agentQuestionsProvider, seenQuestionsProvider } from '../questions/agent_questions.ts'
import { endsWithReturn, partOfPerson, wordsOf } from '../questions/question_words.ts'
import { agentWorkspaceController } from '../workspace/agent_workspace.ts'
import { tabInSightProvider } from './presentation_toast.ts'

/** A chat that opens, or a card that comes into it, has this long to show the question itself. */
const patienceMs = 500

const closedIdsProvider = atom<ReadonlySet<string>>(new Set<string>())
/** The first one that the person can't see. Where a tab is to be returned, only while they are in it. */
const unseenProvider = atom((get) => {
  const seen = get(seenQuestionsProvider)
  const closedIds = get(closedIdsProvider)
  const tabId = get(tabInSightProvider)
  return get(agentQuestionsProvider).find(
    (question) =>
      !seen.has(question.id) &&
      !closedIds.has(question.id) &&
      (!endsWithReturn(question) || question.tabId === tabId),
  )
})

let timer: ReturnType<typeof setTimeout> | undefined
let shown: { readonly id: string; readonly remove: () => void } | undefined

/** With the chat closed, leads to what an assistant waits for. */
export function followUnseenQuestions(): void {
  store.sub(unseenProvider, follow)
  follow()
}

function follow(): void {
  const question = store.get(unseenProvider)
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
  if (endsWithReturn(question))
    return showBrowserToast(Hand, partOfPerson(question), {
      ...options,
      iconColour: '#f07a4b',
      action: {
        label: wordsOf(question).yes,
        testId: 'agent-question-toast-return',
        decides: true,
        onPressed: () => void sayFailure(agentWorkspaceController.returnClaim(tabId)),
      },
    })
  const { agentPresentationJump: label } = currentTranslations().browser.tabOverview
  return showBrowserToast(
    CircleHelp,
    `${pair('助手有个问题', 'The assistant asks')}\n${wordsOf(question).title}`,
    {
      ...options,
      iconColour: 'var(--action)',
      action: { label, testId: 'agent-question-toast-view', onPressed: () => void showChat(threadId) },
    },
  )
}
