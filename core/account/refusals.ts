import { AuthError } from '../../protocol/errors.ts'
import { OperationError } from '../../protocol/wire/wire.ts'
import { fail } from '../runtime/answers.ts'

/** What the core refuses by itself, in the account service's own words: the window has texts for them. */
const refusals = {
  noService: [503, 'no account service is set (code: feature_not_available)'],
  noChallenge: [503, 'no provider gives challenges (code: feature_not_available)'],
  unsafeAddress: [400, 'the address is not safe (code: validation)'],
  strangeService: [404, 'no account service answers (code: not_found)'],
  unreadableServices: [500, 'the file of services is no JSON (code: internal)'],
  otherFlow: [409, 'account_flow_conflict (code: conflict)'],
} as const satisfies Record<string, readonly [status: number, message: string]>

export function refuse(refusal: keyof typeof refusals): never {
  const [status, message] = refusals[refusal]
  return fail(AuthError, AuthError.of.server({ status, message }))
}

export function statusOf(error: unknown): number | undefined {
  const value = error instanceof OperationError && AuthError.is(error.value) ? error.value : undefined
  return value?.tag === 'server' ? value.status : undefined
}
