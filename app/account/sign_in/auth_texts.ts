import type { AccountFlowPhase, AccountFlowType } from '../../../protocol/account.ts'
import { pair, type Texts } from '../../l10n/l10n.ts'
import { isAccountAction } from '../account_calls.ts'

/** None before a flow has begun. */
type Phase = AccountFlowPhase | undefined

export function authTitle({ accountFlow, browser }: Texts, type: AccountFlowType): string {
  switch (type) {
    case 'changeEmail':
      return accountFlow.replaceEmail
    case 'accountUpgrade':
      return accountFlow.upgrade
    case 'register':
      return browser.auth.register.title
    case 'emailLogin':
      return browser.auth.login.title
    default:
      return accountFlow[type]
  }
}

interface Stage {
  readonly type: AccountFlowType
  readonly phase: Phase
  /** Whoever runs the server reads the codes there. */
  readonly isCodeInTerminal: boolean
}

export function authSubtitle({ accountFlow }: Texts, { type, phase, isCodeInTerminal }: Stage): string {
  if (phase === 'completed')
    return type === 'deleteAccount' ? accountFlow.deletionCompleted : accountFlow.securityCompleted
  if (phase === 'code' && isCodeInTerminal) {
    return pair(
      '输入六位验证码。此服务器不发送邮件，验证码显示在运行它的终端里。',
      'Enter the six-digit code. This server sends no mail: the code stands in the terminal where it runs.',
    )
  }
  if (phase === 'code') return accountFlow.codeDescription
  if (type === 'passwordLogin') {
    const isAtEmail = phase === undefined || phase === 'email'
    return isAtEmail
      ? accountFlow.passwordLoginEmailDescription
      : accountFlow.passwordLoginPasswordDescription
  }
  if (phase === 'confirmDeletion') return accountFlow.deletionWarning
  if (phase === 'newPassword') return accountFlow.passwordDescription
  const isAtNewEmail = phase === 'newEmail' || (type === 'changeEmail' && phase === 'emailConflict')
  if (isAtNewEmail) return accountFlow.newEmailDescription
  if (isAccountAction(type)) return accountFlow.verifyCurrentEmail
  if (type === 'accountUpgrade') return accountFlow.upgradeDescription
  if (type === 'externalBinding') return accountFlow.externalBindingDescription
  return accountFlow.emailDescription
}

/** What the one button does that leads on. None where there is nothing to send. */
export function submitLabel({ accountFlow }: Texts, type: AccountFlowType, phase: Phase): string | undefined {
  const isPassword = type === 'passwordLogin'
  switch (phase) {
    case undefined:
    case 'email':
    case 'newEmail':
      return isPassword ? accountFlow.next : accountFlow.sendCode
    case 'code':
      return accountFlow.verify
    case 'newPassword':
      return isPassword ? accountFlow.passwordLogin : accountFlow.save
    case 'confirmDeletion':
      return accountFlow.deleteAccount
    default:
      return undefined
  }
}
