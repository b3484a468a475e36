import { type AnyOperation, type ArgumentsOf, Handle, type ResultOf } from '../../../protocol/wire/wire.ts'
import { callCore } from '../../core_bridge/runtime/core_link.ts'
import { nativeCoreService } from '../../core_bridge/runtime/native_core_service.ts'

const preferences = Handle.standing('BrowserPreferences')

/** Calls one operation of the core's preferences, under its own name. */
export function runPreferencesOperation<O extends AnyOperation>(
  operation: O,
  args: Omit<ArgumentsOf<O>, 'preferences'>,
): Promise<ResultOf<O>> {
  return nativeCoreService.runOperation(operation.name, () =>
    callCore(operation, ...([{ preferences, ...args }] as never)),
  )
}
