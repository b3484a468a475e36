import type { OperationResult } from '../../../core_bridge/runtime/repository_support.ts'
import { presentActionError } from '../../../shell/action_errors.ts'
import { classifyDiscoveryFailure, discoveryFailureText } from './provider_failure.ts'

/** Whether it went well. Why not, the person reads under `title`. */
export function presentSaveOutcome(result: OperationResult<unknown>, title: string): boolean {
  if (result.outcome === 'failure') {
    // "HTTP 401" tells nobody what to do.
    const failure = classifyDiscoveryFailure(result.error)
    const message = failure === 'unknown' ? undefined : discoveryFailureText(failure)
    void presentActionError(result.error, title, message)
  }
  return result.outcome === 'success'
}
