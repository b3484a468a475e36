import type { AccountFlowPhase, AccountFlowType } from '../../protocol/account.ts'
import type { FlowRow } from './flow_rows.ts'
import { refuse } from './refusals.ts'

const securityTypes: readonly AccountFlowType[] = ['changePassword', 'changeEmail', 'deleteAccount']

/** Whether it changes something in the account that is signed in. */
export function isSecurityType(type: AccountFlowType): boolean {
  return securityTypes.includes(type)
}

export function isOver({ phase }: FlowRow): boolean {
  return phase === 'completed' || phase === 'cancelled'
}

export function hasExpired(flow: FlowRow): boolean {
  return !isOver(flow) && flow.expiresAt < Date.now()
}

/** Whether the flow is at the address that the account has already: no other one will do there. */
export function isAtOwnAddress({ type, phase, phaseBeforeMail }: FlowRow): boolean {
  if (!isSecurityType(type)) return false
  return phase === 'email' || ((phase === 'code' || phase === 'processing') && phaseBeforeMail === 'email')
}

export function firstPhase(type: AccountFlowType, email: string | null): AccountFlowPhase {
  if (email !== null) return 'email'
  if (type === 'changeEmail') return 'newEmail'
  if (type === 'deleteAccount') return 'confirmDeletion'
  return refuse('emailConflict')
}

/** Where a flow goes on once its code was right. Nowhere, if that has been all it needed. */
export function phaseAfterCode(flow: FlowRow, isTaken: boolean): AccountFlowPhase | undefined {
  switch (flow.type) {
    case 'changePassword':
      return 'newPassword'
    case 'deleteAccount':
      return 'confirmDeletion'
    case 'recoverPassword':
      // The account may have been deleted since the code went out.
      return isTaken ? 'newPassword' : 'email'
    case 'changeEmail':
      if (isAtOwnAddress(flow)) return 'newEmail'
      return isTaken ? 'emailConflict' : undefined
    case 'accountUpgrade':
      return isTaken ? 'emailConflict' : undefined
    default:
      return undefined
  }
}
