import { CircleAlert, CircleCheck } from 'lucide-react'
import { showBrowserToast } from '../../../design/overlays/toasts.ts'
import { currentTranslations, pair } from '../../../l10n/l10n.ts'
import { apart } from '../../../l10n/writing_direction.ts'
import { store } from '../../../platform/store.ts'
import { showChat } from '../../chat/chat.tsx'
import { onTaskEnd } from '../../chat/conversation/threads_news.ts'
import { isChatOpenProvider } from '../../chat/page/open_chats.ts'

/** With the chat closed, leads to the answer. */
export function followTaskEnds(): void {
  onTaskEnd(({ threadId, title, hasFailed }) => {
    if (store.get(isChatOpenProvider)) return
    const words = hasFailed
      ? pair('助手未能完成任务', 'The assistant could not finish')
      : pair('助手已完成任务', 'The assistant is done')
    const remove = showBrowserToast(
      hasFailed ? CircleAlert : CircleCheck,
      title ? `${words}\n${apart(title)}` : words,
      {
        iconColour: hasFailed ? 'var(--danger)' : 'var(--action)',
        testId: 'agent-task-end-toast',
        action: {
          label: currentTranslations().browser.tabOverview.agentPresentationJump,
          testId: 'agent-task-end-toast-view',
          onPressed: () => void showChat(threadId),
        },
      },
    )
    const stop = store.sub(isChatOpenProvider, () => {
      remove()
      stop()
    })
  })
}
