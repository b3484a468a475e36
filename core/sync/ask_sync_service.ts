import { AuthError, SyncError } from '../../protocol/errors.ts'
import { longestSyncRequest, SyncRefusal, syncMediaType } from '../../protocol/sync_service.ts'
import {
  type AnyOperation,
  type ArgumentsOf,
  OperationError,
  type ResultOf,
} from '../../protocol/wire/wire.ts'
import type { AccountSession } from '../account/account_session.ts'
import { askService, askTwice } from '../account/ask_service.ts'
import { fail } from '../runtime/answers.ts'

const way = {
  path: '/sync/',
  mediaType: syncMediaType,
  patienceMs: 30_000,
  longestAnswer: longestSyncRequest,
}

/** One question in the name of whoever is signed in. Fails with `SyncError`, and with `SyncRefusal` where the caller can help. */
export async function askSyncService<O extends AnyOperation>(
  session: AccountSession,
  operation: O,
  args: ArgumentsOf<O>,
  givenUp?: AbortSignal,
): Promise<ResultOf<O>> {
  try {
    const { service, key } = await session.access()
    const headers = { authorization: `Bearer ${key}` }
    return await askTwice(() => askService(service, operation, args, { ...way, headers }, givenUp), givenUp)
  } catch (error) {
    if (!(error instanceof OperationError)) throw error
    if (AuthError.is(error.value)) fail(SyncError, SyncError.of.auth({ field0: error.value }))
    const refusal = SyncRefusal.is(error.value) ? error.value : undefined
    switch (refusal?.tag) {
      case 'auth':
        return fail(SyncError, SyncError.of.auth({ field0: refusal.field0 }))
      case 'full':
        return fail(SyncError, SyncError.of.capacityExceeded())
      case 'wrongPin':
        return fail(SyncError, SyncError.of.invalidPin({ field0: String(refusal.waitSeconds) }))
      case 'lostHalf':
        return fail(SyncError, SyncError.of.protocol({ field0: 'the server has lost its file pin.key' }))
    }
    throw error
  }
}

export function isRefusal(error: unknown, ...tags: SyncRefusal['tag'][]): boolean {
  return error instanceof OperationError && SyncRefusal.is(error.value) && tags.includes(error.value.tag)
}
