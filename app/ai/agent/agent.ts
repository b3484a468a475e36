/** What the person sees of assistants that work in tabs, and what they can do about it. */
import './workspace/hold_claimed_pages.ts'
import './pages/agent_pages.ts'
import './cards/claim_menu.ts'
import { agentTaskCounts, cardMarks } from '../../browser/overview/card_marks.ts'
import { deferredServices } from '../../shell/deferred_services.ts'
import { listenToThreads } from '../chat/conversation/threads_news.ts'
import { ClaimMark } from './cards/ClaimMark.tsx'
import { beginToHearQuestions } from './questions/agent_questions.ts'
import { followPresentationRequests } from './toasts/presentation_toast.ts'
import { followUnseenQuestions } from './toasts/question_toast.ts'
import { agentActiveTaskCountProvider, agentWorkspaceController } from './workspace/agent_workspace.ts'

cardMarks.add('agentClaim', ClaimMark)
agentTaskCounts.add('agentTasks', (get) => get(agentActiveTaskCountProvider))
deferredServices.add('agent_workspace', () => {
  followPresentationRequests()
  followUnseenQuestions()
  beginToHearQuestions()
  listenToThreads()
  return agentWorkspaceController.ensureStateLoaded()
})
