import { Lock, Mail } from 'lucide-react'
import { useTexts } from '../../l10n/l10n.ts'
import { AccountAuthField } from './AccountAuthField.tsx'
import styles from './auth_fields.module.css'
import { LinkButton } from './LinkButton.tsx'
import { codeIn, passwordRule } from './typed_values.ts'
import type { AuthForm } from './use_auth_form.ts'
import { useResendSeconds } from './use_resend_seconds.ts'

interface FieldsProps {
  readonly form: AuthForm
}

export function EmailField({ form }: FieldsProps) {
  return (
    <AccountAuthField
      label={useTexts().browser.auth.fields.email}
      icon={Mail}
      type="email"
      inputMode="email"
      name="email"
      autoComplete="username email"
      value={form.email}
      onChanged={form.setEmail}
      readOnly={form.isEmailLocked}
      isDisabled={form.isBusy}
      isFirst
      isRefused={form.problem !== undefined}
      data-testid="account-flow-email"
    />
  )
}

export function PasswordFields({ form }: FieldsProps) {
  const texts = useTexts()
  const isNew = form.type !== 'passwordLogin'
  const field = { icon: Lock, type: 'password', isDisabled: form.isBusy } as const
  return (
    <>
      {/* Tells a password manager whose password it is. */}
      <input
        hidden
        readOnly
        type="email"
        name="email"
        autoComplete="username"
        value={form.flow?.codeStepText ?? ''}
      />
      <AccountAuthField
        {...field}
        label={isNew ? texts.accountFlow.newPassword : texts.browser.auth.fields.password}
        name="password"
        autoComplete={isNew ? 'new-password' : 'current-password'}
        value={form.fields.password}
        onChanged={(password) => form.change({ password })}
        isFirst
        isRefused={form.problem !== undefined}
        data-testid="account-flow-password"
      />
      {isNew && (
        <>
          <AccountAuthField
            {...field}
            label={texts.accountFlow.confirmPassword}
            name="password-again"
            autoComplete="new-password"
            value={form.fields.repeated}
            onChanged={(repeated) => form.change({ repeated })}
            data-testid="account-flow-password-confirm"
          />
          {form.problem === undefined && <p className={styles.hint}>{passwordRule()}</p>}
        </>
      )}
    </>
  )
}

export function CodeFields({ form }: FieldsProps) {
  const texts = useTexts().accountFlow
  const seconds = useResendSeconds(form.flow?.resendAvailableAt)
  return (
    <>
      <p className={styles.email}>{form.flow?.codeStepText}</p>
      <AccountAuthField
        label={texts.code}
        icon={Lock}
        type="text"
        inputMode="numeric"
        name="code"
        autoComplete="one-time-code"
        value={form.fields.code}
        onChanged={(text) => form.change({ code: codeIn(text) })}
        isDisabled={form.isBusy}
        isFirst
        isRefused={form.problem !== undefined}
        data-testid="account-flow-code"
      />
      <div className={styles.resend}>
        <LinkButton
          isQuiet
          label={seconds < 1 ? texts.resend : texts.resendIn({ seconds })}
          onPressed={form.mayGoOn && seconds < 1 ? form.resendCode : undefined}
          data-testid="account-flow-resend"
        />
      </div>
    </>
  )
}
