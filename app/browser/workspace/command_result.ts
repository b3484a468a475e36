import type { OperationResult } from '../../core_bridge/runtime/repository_support.ts'
import { StateError } from '../../platform/state_error.ts'

/** A command for a tab or window that has gone meanwhile does nothing and says so. */
export type CommandResult<T> = OperationResult<T> | { readonly outcome: 'skipped' }

export const skipped = { outcome: 'skipped' } as const

export function refused(operation: string, reason: string): OperationResult<never> {
  return { outcome: 'failure', operation, error: new StateError(reason) }
}

/** Whoever asks may pass on what a page, an extension or another program has written. */
export const noPage = 'Only web pages and pages of the browser can be opened'
