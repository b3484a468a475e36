import { useTexts } from '../../l10n/l10n.ts'
import { LinkButton } from './LinkButton.tsx'
import styles from './OtherEntries.module.css'
import type { AuthForm } from './use_auth_form.ts'

/** For whoever wants to come in another way. */
export function OtherEntries({ form }: { readonly form: AuthForm }) {
  const { accountFlow, browser } = useTexts()
  const { login, register } = browser.auth
  const isRegistering = form.type === 'register'
  const isPassword = form.type === 'passwordLogin'
  const ifFree = (run: () => unknown) => (form.isBusy ? undefined : () => void run())
  return (
    <>
      <div className={styles.methods}>
        {!isRegistering && (
          <LinkButton
            isQuiet
            label={isPassword ? accountFlow.emailLogin : accountFlow.passwordLogin}
            data-testid={isPassword ? 'account-email-login' : 'account-password-login'}
            onPressed={ifFree(() => form.enterBy(isPassword ? 'emailLogin' : 'passwordLogin'))}
          />
        )}
        <LinkButton
          isQuiet
          label={accountFlow.recoverPassword}
          data-testid="account-forgot-password"
          onPressed={ifFree(form.recoverPassword)}
        />
      </div>
      <p className={styles.other}>
        {isRegistering ? register.hasAccount : login.noAccount}
        <LinkButton
          label={isRegistering ? register.backToLogin : login.registerNow}
          data-testid={isRegistering ? 'account-flow-login' : 'account-flow-register'}
          onPressed={ifFree(() => form.enterBy(isRegistering ? 'emailLogin' : 'register'))}
        />
      </p>
    </>
  )
}
