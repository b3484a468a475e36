import type { Core } from '../runtime/core.ts'
import type { Cloud } from './cloud.ts'
import { SyncRuns } from './sync_runs.ts'
import type { SyncVault } from './vault/sync_vault.ts'
import { answerVault } from './vault/vault.ts'

export interface Sync {
  readonly vault: SyncVault
  readonly cloud: Cloud
  readonly runs: SyncRuns
}

/** What the account's devices share. */
export function answerSync(core: Core): Sync {
  const { vault, cloud } = answerVault(core)
  return { vault, cloud, runs: new SyncRuns(core, vault, cloud) }
}
