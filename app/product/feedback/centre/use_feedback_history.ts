import { useCallback, useState } from 'react'
import { accountServiceProvider } from '../../../account/account.ts'
import type { OperationResult } from '../../../core_bridge/runtime/repository_support.ts'
import { store } from '../../../platform/store.ts'
import { type FeedbackItem, feedbackRepository } from '../feedback_repository.ts'
import { refreshUnreadCount } from '../unread_replies.ts'

export interface FeedbackHistory {
  /** None before the first answer. */
  readonly result: OperationResult<readonly FeedbackItem[]> | undefined
  readonly isLoading: boolean
  readonly unreadCount: number
  readonly load: () => Promise<void>
}

export function useFeedbackHistory(): FeedbackHistory {
  const [result, setResult] = useState<FeedbackHistory['result']>()
  const [isLoading, setIsLoading] = useState(false)
  const load = useCallback(async () => {
    if (store.get(accountServiceProvider) === undefined) return
    setIsLoading(true)
    setResult(await feedbackRepository.list())
    setIsLoading(false)
    void refreshUnreadCount()
  }, [])
  const items = result?.outcome === 'success' ? result.value : []
  const unreadCount = items.reduce((sum, item) => sum + item.unreadCount, 0)
  return { result, isLoading, unreadCount, load }
}
