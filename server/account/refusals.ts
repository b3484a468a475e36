import { AuthError } from '../../protocol/errors.ts'
import { OperationError } from '../../protocol/wire/wire.ts'

/** The browser has a text for each: it reads the code, and inside a flow also the reason before it. */
const refusals = {
  invalidEmail: [400, 'account_flow_invalid_email', 'validation'],
  invalidCode: [400, 'account_flow_invalid_code', 'validation'],
  noTriesLeft: [400, 'account_flow_code_attempts_exhausted', 'validation'],
  notNow: [400, 'account_flow_invalid_input', 'validation'],
  weakPassword: [400, 'the password is too short or too long', 'validation'],
  wrongPassword: [401, 'the password is not right', 'unauthorized'],
  changedMeanwhile: [409, 'account_flow_conflict', 'conflict'],
  emailConflict: [409, 'account_flow_email_conflict', 'conflict'],
  codesTooOften: [429, 'account_flow_rate_limited', 'auth_rate_limited'],
  tooOften: [429, 'too many attempts', 'auth_rate_limited'],
  noDelivery: [503, 'account_flow_delivery_unavailable', 'feature_not_available'],
  noFlow: [404, 'there is no such flow', 'not_found'],
  noIdentity: [404, 'there is no such identity', 'not_found'],
  lastWayIn: [409, 'nothing else signs in to this account', 'last_login_method'],
  noProvider: [404, 'there is no such provider', 'not_found'],
  providerRefuses: [400, 'the provider does not vouch for it', 'invalid_external_credential'],
  providerFails: [502, 'the provider does not answer', 'external_provider_error'],
  identityTaken: [409, 'it belongs to another account', 'external_identity_conflict'],
  notForPages: [403, 'not for web pages', 'forbidden'],
  noSuchPlace: [404, 'nothing is here', 'not_found'],
  notAsked: [405, 'only POST', 'method_not_allowed'],
  notUnderstood: [400, 'not understood', 'validation'],
  tooLong: [413, 'too long', 'validation'],
  internal: [500, 'the server has failed', 'internal'],
} as const satisfies Record<string, readonly [status: number, reason: string, code: string]>
export type Refusal = keyof typeof refusals

export function errorOf(refusal: Refusal): AuthError {
  const [status, reason, code] = refusals[refusal]
  return AuthError.of.server({ status, message: `${reason} (code: ${code})` })
}

/** Ends a call. */
export function refuse(refusal: Refusal): never {
  throw new OperationError(AuthError, errorOf(refusal))
}

export function refuseSession(): never {
  throw new OperationError(AuthError, AuthError.of.sessionExpired())
}
