import { BrowserError, InitError } from '../../protocol/errors.ts'
import { CommonErrorKind } from '../../protocol/faults.ts'
import { OperationError } from '../../protocol/wire/wire.ts'
import { coreErrorOf, declaredErrorOf } from '../core_bridge/runtime/core_errors.ts'

/** An error in one text, for the person: the reason that the core gave, or the error's own words. */
export function logErrorText(error: unknown): string {
  return reasonOf(error) ?? plainTextOf(error)
}

function reasonOf(error: unknown): string | undefined {
  const fault = coreErrorOf(error)
  if (fault) return fault.fault.reason ?? CommonErrorKind.print(fault.kind)
  const declared = declaredErrorOf(error)
  // These two carry a fault without its kind.
  if (BrowserError.is(declared) && declared.tag === 'notFound') return declared.fault.reason
  if (InitError.is(declared) && declared.tag === 'database') return declared.fault.reason
  return undefined
}

function plainTextOf(error: unknown): string {
  if (error instanceof OperationError) return error.message
  try {
    const text = String(error)
    return text === '[object Object]' ? JSON.stringify(error) : text
  } catch {
    return `an unprintable ${typeof error}`
  }
}
