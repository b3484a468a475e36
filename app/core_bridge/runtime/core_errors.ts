import { AuthError } from '../../../protocol/errors.ts'
import { CommonErrorKind, type CoreFault } from '../../../protocol/faults.ts'
import { OperationError } from '../../../protocol/wire/wire.ts'

/** What the core declared: the union value or fault inside a call's error, or the value itself. */
export function declaredErrorOf(error: unknown): unknown {
  return error instanceof OperationError ? error.value : error
}

/** What the account's service has refused, also where another union wraps it. */
export function authErrorOf(error: unknown): AuthError | undefined {
  const declared = declaredErrorOf(error) as { tag?: string; field0?: unknown } | undefined | null
  const authError = declared?.tag === 'auth' ? declared.field0 : declared
  return AuthError.is(authError) ? authError : undefined
}

/** The core-wide fault that an error carries, however deep its unions wrap it. */
export function coreErrorOf(error: unknown): CoreFault | undefined {
  const value = declaredErrorOf(error)
  if (typeof value !== 'object' || value === null) return undefined
  if (isCoreFault(value)) return value
  const { union, tag, field0 } = value as { union?: unknown; tag?: unknown; field0?: unknown }
  if (typeof union !== 'string') return undefined
  return tag === 'common' || tag === 'auth' ? coreErrorOf(field0) : undefined
}

function isCoreFault(value: object): value is CoreFault {
  return 'fault' in value && 'kind' in value && CommonErrorKind.is(value.kind)
}
