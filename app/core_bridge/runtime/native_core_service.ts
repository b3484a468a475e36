import { deviceIdentity } from '../../../protocol/host_channels.ts'
import {
  clearLocalData,
  initializeRuntime,
  localSyncDeviceId,
  setInstallationId,
} from '../../../protocol/runtime.ts'
import { Handle } from '../../../protocol/wire/wire.ts'
import { callHost, MissingHandlerError, PlatformError } from '../../platform/host_channels.ts'
import { requireNonBlank } from '../../platform/misuse.ts'
import { startRecord } from '../../platform/start_record.ts'
import { StateError } from '../../platform/state_error.ts'
import { logError, logInfo, logStartupFatal } from '../../telemetry/app_logger.ts'
import { CoreFaults } from './core_faults.ts'
import { callStartedCore, onCoreEnded } from './core_link.ts'
import { bridgeLogScope, runGuarded } from './operation_runner.ts'
import { PendingOperationTracker } from './pending_operations.ts'

interface CoreInitOptions {
  readonly dbPath: string
  readonly userUuid: string
}

const localUserId = '00000000-0000-0000-0000-000000000001'

export function defaultCoreInitOptions(): CoreInitOptions {
  if (!startRecord.supportFolder) throw new StateError('Unable to get application support directory')
  return { dbPath: `${startRecord.supportFolder}/vexlan.sqlite`, userUuid: localUserId }
}

/** The window's one way to the core: starts it, and runs named operations on it. */
export class NativeCoreService {
  readonly faults = new CoreFaults()
  readonly operations = new PendingOperationTracker()
  readonly #startListeners = new Set<() => void>()
  #options: CoreInitOptions | undefined
  #start: { readonly options: CoreInitOptions; readonly done: Promise<void> } | undefined
  #clearing: Promise<void> | undefined

  constructor() {
    onCoreEnded(() => {
      this.#options = undefined
    })
  }

  get isInitialized(): boolean {
    return this.#options !== undefined
  }

  /** Once for all callers; after a failure the next call tries again. */
  async ensureInitialized(given?: CoreInitOptions): Promise<void> {
    const asked = given && {
      dbPath: requireNonBlank(given.dbPath, 'dbPath'),
      userUuid: requireNonBlank(given.userUuid, 'userUuid'),
    }
    await this.#clearing?.catch(() => {})
    await this.#startOnce(asked)
  }

  /** Called after each successful start: the core may have lost what was open in it. */
  onStarted(listener: () => void): () => void {
    this.#startListeners.add(listener)
    return () => this.#startListeners.delete(listener)
  }

  /** Features call the core in here, under the label that names the operation in logs and fault reports. */
  runOperation<T>(label: string, body: () => Promise<T>): Promise<T> {
    return this.operations.track(runGuarded(this, label, body), { label })
  }

  /**
   * Deletes the core's data; the next call starts on an empty database. That start is no part of this, so that its
   * failure is never taken for data that is still there. Whoever calls the core meanwhile waits.
   */
  clearLocalData(): Promise<void> {
    this.#clearing ??= this.#clear().finally(() => {
      this.#clearing = undefined
    })
    return this.#clearing
  }

  async #startOnce(asked?: CoreInitOptions): Promise<void> {
    const known = this.#options ?? this.#start?.options
    if (known && asked) refuseOtherOptions(known, asked)
    if (this.#options) return
    this.#start ??= this.#startWith(asked ?? defaultCoreInitOptions())
    await this.#start.done
  }

  #startWith(options: CoreInitOptions) {
    const runtime = Handle.standing('NativeRuntime')
    const done = callStartedCore(initializeRuntime, { runtime, ...options }).then(
      () => {
        void this.faults.collect()
        this.#options = options
        this.#start = undefined
        logInfo('initialized', bridgeLogScope, { source: 'basalt' })
        void this.#identifyInstallation()
        for (const listener of this.#startListeners) listener()
      },
      async (error) => {
        await this.faults.collect()
        this.#start = undefined
        logStartupFatal('runtime_initialization_failed', error, {
          source: 'basalt',
          context: this.faults.fieldsOf(error, 'runtime.initialize') ?? {},
        })
        throw error
      },
    )
    return { options, done }
  }

  /** Only reports need it: the first frame doesn't wait. */
  async #identifyInstallation(): Promise<void> {
    try {
      const syncVault = Handle.standing('SyncVault')
      const ownId = await callStartedCore(localSyncDeviceId, { syncVault })
      const installationId = await seedInstallationIdentity(ownId)
      await callStartedCore(setInstallationId, { syncVault, installationId })
    } catch (error) {
      // A core that has ended meanwhile does it at its next start.
      if (this.isInitialized)
        logError('while identifying the installation', error, bridgeLogScope, { source: 'basalt' })
    }
  }

  async #clear(): Promise<void> {
    try {
      // A start under way would open the database again while it is being deleted.
      await this.#start?.done.catch(() => {})
      const { dbPath } = this.#options ?? defaultCoreInitOptions()
      await callStartedCore(clearLocalData, { runtime: Handle.standing('NativeRuntime'), dbPath })
    } catch (error) {
      logError('clearLocalData failed', error, bridgeLogScope, { source: 'basalt' })
      throw error
    } finally {
      // The core closes its database first, so it must start again even when deleting has failed.
      this.#options = undefined
    }
  }
}

export const nativeCoreService = new NativeCoreService()

/** The host keeps the first identity it was given, so that clearing the data does not make a new device. */
async function seedInstallationIdentity(seed: string): Promise<string> {
  try {
    return (await callHost(deviceIdentity.seedIdentityIfAbsent, { seed })) ?? seed
  } catch (error) {
    if (error instanceof MissingHandlerError || error instanceof PlatformError) return seed
    throw error
  }
}

function refuseOtherOptions(known: CoreInitOptions, asked: CoreInitOptions): void {
  if (known.dbPath === asked.dbPath && known.userUuid === asked.userUuid) return
  const print = ({ dbPath, userUuid }: CoreInitOptions) => `dbPath=${dbPath} userUuid=${userUuid}`
  throw new StateError(`NativeCoreService runs with ${print(known)} and was asked for ${print(asked)}`)
}
