import type { AccountAuth, AccountFlowSnapshot, ExternalAuthCatalogEntry } from '../../../protocol/account.ts'
import { authErrorOf, coreErrorOf } from '../../core_bridge/runtime/core_errors.ts'
import { FormatError } from '../../platform/format_error.ts'
import { ArgumentError } from '../../platform/misuse.ts'

export type ExternalAuthIntent = 'login' | 'associate'

export type ExternalAuthError =
  | 'accountLinkRejected'
  | 'associationConflict'
  | 'cancelled'
  | 'networkFailure'
  | 'providerFailure'
  | 'systemAccountSignedOut'
  | 'unavailable'
  | 'unknown'

export type ExternalAuthOutcome =
  | { readonly kind: 'session'; readonly session: AccountAuth }
  /** The person has to say more, such as an address. */
  | { readonly kind: 'accountFlow'; readonly flow: AccountFlowSnapshot }
  | { readonly kind: 'cancelled' }
  | { readonly kind: 'failed'; readonly error: ExternalAuthError }

/** How one provider gets its word about a person. */
export interface ExternalAuthAdapter {
  readonly providerKey: string
  /** Finds out whether it can be offered here and now. */
  isAvailable(): Promise<boolean>
  /** `onCredential` is told once the provider has spoken and the account's service is asked. */
  authenticate(intent: ExternalAuthIntent, onCredential: () => void): Promise<ExternalAuthOutcome>
  cancel(): Promise<void>
}

export interface AvailableExternalAuthProvider {
  readonly entry: ExternalAuthCatalogEntry
  readonly adapter: ExternalAuthAdapter
}

export function requireProviderKey(text: string): string {
  if (/^[a-z][a-z0-9_-]*$/.test(text)) return text
  throw new FormatError('Invalid provider key: expected a lowercase ASCII identifier')
}

/** There is none yet: no provider's kit can be had for this system. */
const adapters = new Map<string, ExternalAuthAdapter>()

export function addExternalAuthAdapter(adapter: ExternalAuthAdapter): void {
  const key = requireProviderKey(adapter.providerKey)
  if (adapters.has(key)) throw new ArgumentError('adapter', 'Duplicate external auth provider key')
  adapters.set(key, adapter)
}

export function externalAuthAdapters(): ReadonlyMap<string, ExternalAuthAdapter> {
  return adapters
}

/** For whatever the core refuses while an adapter asks it. */
export function externalAuthErrorOf(error: unknown): ExternalAuthError {
  const refusal = authErrorOf(error)
  if (refusal?.tag === 'server' && refusal.message.endsWith('(code: external_identity_conflict)'))
    return 'associationConflict'
  return coreErrorOf(error)?.kind.tag === 'network' ? 'networkFailure' : 'providerFailure'
}
