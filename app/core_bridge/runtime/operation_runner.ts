import { DisposedHandleError, PanicError } from '../../../protocol/wire/wire.ts'
import { ArgumentError } from '../../platform/misuse.ts'
import { StateError } from '../../platform/state_error.ts'
import { logError } from '../../telemetry/app_logger.ts'
import { authErrorOf } from './core_errors.ts'
import type { CoreFaults } from './core_faults.ts'

/** The scope under which everything about the bridge to the core is logged. */
export const bridgeLogScope = 'BasaltBridgeService'

/** The program's own mistakes, which are no failure of the core. */
const misuses = [ArgumentError, StateError, DisposedHandleError]

interface Core {
  readonly faults: CoreFaults
  readonly isInitialized: boolean
  ensureInitialized(): Promise<void>
}

/** Runs `body` on a started core. A failure is logged with what the core knows of it, and thrown again. */
export async function runGuarded<T>(core: Core, operation: string, body: () => Promise<T>): Promise<T> {
  try {
    await core.ensureInitialized()
    const value = await body()
    core.faults.collectRoutinely()
    return value
  } catch (error) {
    if (misuses.some((misuse) => error instanceof misuse)) throw error
    if (core.isInitialized) {
      const collected = core.faults.collect()
      // The message of a panic only names its fault: the details must be here before it is logged.
      if (error instanceof PanicError) await collected
    }
    if (!isRefusal(error)) {
      logError(`basalt_bridge_operation_failed operation=${operation}`, error, bridgeLogScope, {
        source: 'basalt',
        context: { ...core.faults.fieldsOf(error, operation), bridge_operation: operation },
      })
    }
    throw error
  }
}

/** A session that has ended, a wrong code, an address that is taken: an answer to the person, not a fault. */
function isRefusal(error: unknown): boolean {
  const refusal = authErrorOf(error)
  if (refusal?.tag === 'server') return refusal.status >= 400 && refusal.status < 500
  return refusal?.tag === 'unauthorized' || refusal?.tag === 'sessionExpired'
}
