import type { FormEvent } from 'react'
import type { AccountService } from '../../../protocol/account.ts'
import { ShimmerProgressBar } from '../../design/pieces/ShimmerProgressBar.tsx'
import { Spinner } from '../../design/pieces/Spinner.tsx'
import { pair, useTexts } from '../../l10n/l10n.ts'
import { isAccountAction, isSecurityType } from '../account_calls.ts'
import { ExternalSignInSection } from '../external/ExternalSignInSection.tsx'
import styles from './AuthFlow.module.css'
import { AuthHead } from './AuthHead.tsx'
import { CodeFields, EmailField, PasswordFields } from './auth_fields.tsx'
import { authSubtitle, authTitle, submitLabel } from './auth_texts.ts'
import { FormProblem } from './FormProblem.tsx'
import { LinkButton } from './LinkButton.tsx'
import { LoginAgreementRow } from './LoginAgreementRow.tsx'
import { OtherEntries } from './OtherEntries.tsx'
import { SubmitButton } from './SubmitButton.tsx'
import { shareOfWay } from './share_of_way.ts'
import type { AuthForm } from './use_auth_form.ts'

interface AuthFlowProps {
  readonly form: AuthForm
  /** The flow has still to begin, or could not. */
  readonly isBeginning: boolean
  readonly server: AccountService
  readonly onClose: () => void
  readonly onChangeServer: () => void
}

/** The form of each stage, and the ways out of it. */
export function AuthFlow({ form, isBeginning, server, onClose, onChangeServer }: AuthFlowProps) {
  const texts = useTexts()
  const { type, phase, flow, isBusy, isAtEmail } = form
  const label = submitLabel(texts, type, phase)
  const isAction = isAccountAction(type)
  const submit = (event?: FormEvent) => {
    event?.preventDefault()
    void form.submit()
  }
  return (
    <form onSubmit={submit} noValidate>
      {flow && (
        <ShimmerProgressBar
          aria-hidden
          className={styles.steps}
          progress={shareOfWay(flow)}
          isRunning={isBusy || phase === 'processing'}
          data-testid="account-flow-steps"
        />
      )}
      <AuthHead title={authTitle(texts, type)}>
        {authSubtitle(texts, { type, phase, isCodeInTerminal: server.showsCodesInTerminal })}
      </AuthHead>
      <div className={styles.fields}>
        {isAtEmail && !isBeginning && <EmailField key={type} form={form} />}
        {phase === 'newPassword' && <PasswordFields form={form} />}
        {phase === 'code' && <CodeFields form={form} />}
        <StageNotice form={form} />
      </div>
      <FormProblem text={form.problem} />
      {!isAction && (
        <div className={styles.agreement}>
          <LoginAgreementRow isChecked={form.hasAgreed} onToggled={form.toggleAgreement} />
        </div>
      )}
      <div className={styles.buttons}>
        {isBeginning && (
          <SubmitButton
            label={texts.browser.account.bindings.retry}
            isBusy={isBusy || form.problem === undefined}
            onPressed={form.retry}
            data-testid="account-flow-retry"
          />
        )}
        {label !== undefined && !isBeginning && (
          <SubmitButton
            label={label}
            isBusy={isBusy}
            isDestructive={phase === 'confirmDeletion'}
            onPressed={form.canSubmit ? submit : undefined}
            data-testid="account-flow-submit"
          />
        )}
        <WaysOut form={form} onClose={onClose} />
      </div>
      {!flow && !isAction && (
        <ExternalSignInSection
          hasAgreed={form.hasAgreed}
          isBusy={isBusy}
          onBusyChanged={form.setIsElsewhere}
          onFailed={form.showExternalFailure}
        />
      )}
      {isAtEmail && !isAction && type !== 'accountUpgrade' && <OtherEntries form={form} />}
      {/* Also in the middle: the server may be gone for good. */}
      {!isSecurityType(type) && phase !== 'completed' && (
        <ServerLine address={server.address ?? ''} onChange={onChangeServer} />
      )}
    </form>
  )
}

function StageNotice({ form: { type, phase } }: { readonly form: AuthForm }) {
  const texts = useTexts().accountFlow
  switch (phase) {
    case 'processing':
      return (
        <p className={styles.notice}>
          <Spinner /> {texts.processing}
        </p>
      )
    case 'emailConflict':
      return (
        <p className={styles.notice}>
          {type === 'accountUpgrade' ? texts.upgradeEmailConflict : texts.emailConflict}
        </p>
      )
    case 'expired':
      return <p className={styles.notice}>{texts.expired}</p>
    default:
      return undefined
  }
}

function WaysOut({ form, onClose }: { readonly form: AuthForm; readonly onClose: () => void }) {
  const texts = useTexts()
  const { phase, flow, isBusy } = form
  if (!flow) return undefined
  if (phase === 'completed') {
    return (
      <SubmitButton
        label={texts.browser.auth.ok}
        isBusy={false}
        onPressed={onClose}
        data-testid="account-flow-done"
      />
    )
  }
  // Also where the account gets a new address: a slip there would end everything.
  const mayChangeEmail = !flow.emailFixed && (phase === 'code' || phase === 'emailConflict')
  return (
    <div className={styles.waysOut}>
      {phase === 'processing' && (
        <LinkButton
          label={texts.accountFlow.refresh}
          data-testid="account-flow-refresh"
          onPressed={isBusy ? undefined : form.checkProgress}
        />
      )}
      {mayChangeEmail && (
        <LinkButton
          label={texts.accountFlow.changeEmail}
          data-testid="account-flow-change-email"
          onPressed={isBusy ? undefined : form.changeEmail}
        />
      )}
      <LinkButton
        isQuiet
        label={texts.accountFlow.cancel}
        data-testid="account-flow-cancel"
        onPressed={() => void form.cancel()}
      />
    </div>
  )
}

function ServerLine({ address, onChange }: { readonly address: string; readonly onChange: () => void }) {
  return (
    <p className={styles.server}>
      <span>{address.replace(/^https?:\/\//, '')}</span>
      <LinkButton
        isQuiet
        label={pair('更换服务器', 'Change server')}
        data-testid="account-server-change"
        onPressed={onChange}
      />
    </p>
  )
}
