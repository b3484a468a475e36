import type { Core } from '../runtime/core.ts'
import type { Cloud } from './cloud.ts'
import type { SyncVault } from './vault/sync_vault.ts'
import { answerVault } from './vault/vault.ts'

export interface Sync {
  readonly vault: SyncVault
  readonly cloud: Cloud
}

/** What the account's devices share. */
export function answerSync(core: Core): Sync {
  return answerVault(core)
}
