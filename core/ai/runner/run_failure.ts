import type { AgentFailureCode } from '../../../protocol/errors.ts'
import { commonKindOf, NetworkError } from '../../runtime/faults.ts'
import { ModelFailureError } from '../providers/model_failure.ts'

/** Ends a run, with words for whoever looks into it. */
export class RunFailureError extends Error {
  readonly code: AgentFailureCode

  constructor(code: AgentFailureCode, message: string) {
    super(message)
    this.code = code
  }
}

export function failureOf(error: unknown): { code: AgentFailureCode; message: string } | undefined {
  if (error instanceof RunFailureError) return { code: error.code, message: error.message }
  if (error instanceof ModelFailureError) return { code: error.kind, message: error.message }
  // On the way to the provider's key.
  if (error instanceof NetworkError) return { code: 'modelAuthentication', message: error.message }
  const kind = commonKindOf(error)?.tag
  const isOfStorage = kind === 'sql' || kind === 'storage'
  return isOfStorage ? { code: 'persistence', message: (error as Error).message } : undefined
}
