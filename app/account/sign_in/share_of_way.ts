import type { AccountFlowPhase, AccountFlowSnapshot } from '../../../protocol/account.ts'

const shares: Partial<Record<AccountFlowPhase, number>> = {
  email: 0.25,
  emailConflict: 0.25,
  processing: 0.4,
  code: 0.5,
  newEmail: 0.7,
  newPassword: 0.75,
  confirmDeletion: 0.75,
  completed: 1,
}

/** How far somebody has come who signs in or changes something, from 0 to 1. */
export function shareOfWay({ type, phase, emailFixed }: AccountFlowSnapshot): number {
  // A new address is asked for a code as well, after the old one.
  const isAtNewAddress = type === 'changeEmail' && !emailFixed && (phase === 'processing' || phase === 'code')
  return isAtNewAddress ? 0.85 : (shares[phase] ?? 0)
}
