import { CircleAlert } from 'lucide-react'
import { useState } from 'react'
import type { OperationResult } from '../../core_bridge/runtime/repository_support.ts'
import { currentTranslations } from '../../l10n/l10n.ts'
import { tell } from '../notebooks/notices.ts'

/** Until there is an answer a button is busy, and somebody who presses it again does nothing twice. */
export function useBusyAction() {
  const [isBusy, setBusy] = useState(false)
  /** None when it failed, which the person has been told. */
  const run = async <T>(act: () => Promise<OperationResult<T>>): Promise<T | undefined> => {
    if (isBusy) return undefined
    setBusy(true)
    const result = await act()
    setBusy(false)
    if (result.outcome === 'failure') tell(CircleAlert, currentTranslations().learningHome.failed)
    return result.outcome === 'success' ? result.value : undefined
  }
  return [isBusy, run] as const
}
