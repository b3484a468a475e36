import { lazy, Suspense } from 'react'
import type { AssistantConversationPageProps } from '../page/AssistantConversationPage.tsx'

const load = () => import('../page/AssistantConversationPage.tsx')
const Page = lazy(async () => ({ default: (await load()).AssistantConversationPage }))

/** The start doesn't wait for the chat, and nobody for it later. */
export function prepareChatPage(): void {
  requestIdleCallback(() => void load())
}

export function ChatPage(props: AssistantConversationPageProps) {
  return (
    <Suspense>
      <Page {...props} />
    </Suspense>
  )
}
