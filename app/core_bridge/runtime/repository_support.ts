import { logError, logWarning } from '../../telemetry/app_logger.ts'

export type OperationResult<T> =
  | { readonly outcome: 'success'; readonly value: T }
  /** The account took the failure over: nothing is left to show. */
  | { readonly outcome: 'authHandled' }
  | { readonly outcome: 'failure'; readonly operation: string; readonly error: unknown }

/** Who deals with a session that has ended. Signed out, nobody does. */
export interface SessionExpiryHandler {
  /** The identity of the session now; none when signed out. */
  sessionKey(): unknown
  /** Answers whether it took the failure over. `sessionKey` is the one from before the action. */
  handleAuthFailure(error: unknown, sessionKey: unknown): boolean | Promise<boolean>
}

const signedOut: SessionExpiryHandler = {
  sessionKey: () => undefined,
  handleAuthFailure: () => false,
}
let sessionExpiryHandler = signedOut

export function setSessionExpiryHandler(handler: SessionExpiryHandler): void {
  sessionExpiryHandler = handler
}

/** Runs one action of a feature. Never fails: what went wrong is logged and in the answer. */
export async function runRepositoryAction<T>(
  operation: string,
  action: () => Promise<T>,
): Promise<OperationResult<T>> {
  const sessionKey = sessionExpiryHandler.sessionKey()
  try {
    return { outcome: 'success', value: await action() }
  } catch (error) {
    if (await isTakenOver(error, sessionKey)) {
      logWarning(`repository_action_auth_handled operation=${operation}`, {
        scope: 'RepositorySupport',
        error,
      })
      return { outcome: 'authHandled' }
    }
    logError(`repository_action_failed operation=${operation}`, error, 'RepositorySupport')
    return { outcome: 'failure', operation, error }
  }
}

async function isTakenOver(error: unknown, sessionKey: unknown): Promise<boolean> {
  try {
    return await sessionExpiryHandler.handleAuthFailure(error, sessionKey)
  } catch (failure) {
    logError('session_expiry_handler_failed', failure, 'RepositorySupport')
    return false
  }
}

/** For callers that end with their action: its failure is thrown on, and what the account took over is left alone. */
export function throwFailure(result: OperationResult<unknown>): void {
  if (result.outcome === 'failure') throw result.error
}
