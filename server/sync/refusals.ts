import { SyncRefusal } from '../../protocol/sync_service.ts'
import { OperationError } from '../../protocol/wire/wire.ts'

export const statusOf: Readonly<Record<Exclude<SyncRefusal['tag'], 'auth'>, number>> = {
  behind: 409,
  full: 507,
  noVault: 404,
  vaultExists: 409,
  otherVault: 409,
  wrongPin: 403,
  lostHalf: 410,
}

/** Ends a call. */
export function refuseSync(refusal: SyncRefusal): never {
  throw new OperationError(SyncRefusal, refusal)
}
