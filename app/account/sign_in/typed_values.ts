import {
  isEmailAddress,
  isEmailCode,
  longestPassword,
  shortestPassword,
} from '../../../protocol/account_rules.ts'
import { currentTranslations, pair } from '../../l10n/l10n.ts'

/** What is wrong with it, before anything is sent. */
export function emailProblem(email: string, present?: string): string | undefined {
  if (!isEmailAddress(email)) return currentTranslations().accountFlow.invalidEmail
  if (email.toLowerCase() !== present) return undefined
  return pair('这已经是你当前的邮箱，请输入新的邮箱。', 'This is your present address. Enter a new one.')
}

export function codeProblem(code: string): string | undefined {
  return isEmailCode(code) ? undefined : currentTranslations().errors.auth.invalidInput
}

export function newPasswordProblem(password: string, repeated: string): string | undefined {
  if (password.length < shortestPassword) return passwordRule()
  if (password.length > longestPassword) {
    return pair(`密码最多 ${longestPassword} 个字符`, `At most ${longestPassword} characters`)
  }
  return password === repeated ? undefined : currentTranslations().accountFlow.passwordMismatch
}

export function passwordRule(): string {
  return pair(`密码至少需要 ${shortestPassword} 个字符`, `At least ${shortestPassword} characters`)
}

/** Pasted with spaces, a dash or the sentence around it, or typed in full-width digits, it is the same code. */
export function codeIn(text: string): string {
  const plain = text.normalize('NFKC')
  const whole = /(?<!\d)\d{3}[\s-]?\d{3}(?!\d)/.exec(plain)?.[0] ?? plain
  return whole.replaceAll(/\D/g, '').slice(0, 6)
}
