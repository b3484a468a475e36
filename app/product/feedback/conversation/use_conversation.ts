import { useCallback, useEffect, useRef, useState } from 'react'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { showFeedbackMessage } from '../feedback_message.ts'
import { type FeedbackItem, type FeedbackMessage, feedbackRepository } from '../feedback_repository.ts'

interface Conversation {
  readonly item: FeedbackItem
  readonly phase: 'loading' | 'failed' | 'there'
  /** The oldest first. */
  readonly messages: readonly FeedbackMessage[]
  readonly hasMore: boolean
}

/** One feedback with all that was said about it. What answers after its page has gone changes nothing. */
export function useConversation(given: FeedbackItem) {
  const { id } = given
  const [conversation, setConversation] = useState<Conversation>({
    item: given,
    phase: 'loading',
    messages: [],
    hasMore: false,
  })
  const [isLoadingEarlier, setIsLoadingEarlier] = useState(false)
  const isShown = useRef(true)

  const load = useCallback(async () => {
    setConversation((known) => ({ ...known, phase: 'loading' }))
    const fresh = await feedbackRepository.get(id)
    const listed = await feedbackRepository.listMessages(id)
    if (!isShown.current) return
    if (listed.outcome !== 'success') return setConversation((known) => ({ ...known, phase: 'failed' }))
    setConversation((known) => ({
      item: fresh.outcome === 'success' ? fresh.value : known.item,
      phase: 'there',
      ...listed.value,
    }))
    void feedbackRepository.markRead(id)
  }, [id])

  useEffect(() => {
    isShown.current = true
    void load()
    return () => {
      isShown.current = false
    }
  }, [load])

  const loadEarlier = async () => {
    const [oldest] = conversation.messages
    if (isLoadingEarlier || !conversation.hasMore || !oldest) return
    setIsLoadingEarlier(true)
    const earlier = await feedbackRepository.listMessages(id, oldest.id)
    if (!isShown.current) return
    setIsLoadingEarlier(false)
    if (earlier.outcome === 'success') {
      const { messages, hasMore } = earlier.value
      setConversation((known) => ({ ...known, messages: [...messages, ...known.messages], hasMore }))
    } else {
      showFeedbackMessage(currentTranslations().settings.feedback.loadFailed, { isError: true })
    }
  }

  const add = (message: FeedbackMessage) =>
    setConversation((known) => ({ ...known, messages: [...known.messages, message] }))

  return { ...conversation, isLoadingEarlier, load, loadEarlier, add }
}
