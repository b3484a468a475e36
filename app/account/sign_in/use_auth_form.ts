import { useAtom, useAtomValue } from 'jotai'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import {
  type AccountEntryFlowType,
  AccountFlowInput,
  type AccountFlowType,
  type AccountSecurityFlowType,
} from '../../../protocol/account.ts'
import { currentTranslations } from '../../l10n/l10n.ts'
import { isAccountAction, isSecurityType } from '../account_calls.ts'
import { describeAccountError, isNetworkFailure } from '../account_errors.ts'
import { accountProvider, accountSession } from '../account_session.ts'
import { authFlowDiagnostics } from '../diagnostics/auth_flow_diagnostics.ts'
import { snakeCase } from '../diagnostics/sign_in_record.ts'
import type { ExternalAuthError } from '../external/external_auth.ts'
import { describeExternalAuthFailure } from '../external/external_texts.ts'
import { confirmDeletion } from './confirm_deletion.ts'
import { typedEmail } from './typed_email.ts'
import { codeProblem, emailProblem, newPasswordProblem } from './typed_values.ts'

const input = AccountFlowInput.of
const emptyFields = { code: '', password: '', repeated: '' }

const followEachMs = 1500

export type AuthForm = ReturnType<typeof useAuthForm>

/** What the person has typed on the sign-in page, and what each button does with it. The flow itself lives elsewhere. */
export function useAuthForm(action: AccountSecurityFlowType | undefined, onClose: () => void) {
  const { pendingFlow, session, transitionRunning } = useAtomValue(accountProvider)
  // Whoever wants to change their password must not find the deletion of the account that they have thought better of.
  const flow = action === undefined || pendingFlow?.type === action ? pendingFlow : undefined
  /** How somebody begins who hasn't begun yet. */
  const [entry, setEntry] = useState<AccountEntryFlowType>(() =>
    flow?.type === 'register' || flow?.type === 'passwordLogin' ? flow.type : 'emailLogin',
  )
  const [typed, setEmail] = useAtom(typedEmail)
  const email = typed ?? flow?.codeStepText ?? ''
  const [fields, setFields] = useState(emptyFields)
  const [hasAgreed, setHasAgreed] = useState(false)
  const [problem, setProblem] = useState<string>()
  /** Nobody has pressed anything: no button waits for it. */
  const [isFollowing, setIsFollowing] = useState(false)
  /** Another provider is asking the person. */
  const [isElsewhere, setIsElsewhere] = useState(false)
  const lastStep = useRef(0)
  const isBusy = (transitionRunning && !isFollowing) || isElsewhere

  const type: AccountFlowType = flow?.type ?? action ?? entry
  const phase = flow?.phase
  const isAtEmail = phase === undefined || phase === 'email' || phase === 'newEmail'
  const isEmailLocked = phase === 'email' && (flow?.emailFixed || isSecurityType(type))
  const givenEmail = (isEmailLocked ? (flow?.codeStepText ?? '') : email).trim()
  const mayGoOn = !isBusy && (hasAgreed || isAccountAction(type))

  /** Answers whether the flow goes on, or has ended as it was to. */
  const run = async (operation: string, step: () => Promise<void>): Promise<boolean> => {
    const before = accountSession.state
    const number = ++lastStep.current
    setProblem(undefined)
    try {
      await authFlowDiagnostics.followRequest(snakeCase(`${type}_${operation}`), step)
    } catch (error) {
      if (number !== lastStep.current) return false
      const isPassword = phase === 'newPassword'
      setProblem(describeAccountError(error, isPassword ? { authFlow: type } : {}))
      // Once more with the same words it is the same request, and nothing happens twice.
      if (!isNetworkFailure(error)) setFields(emptyFields)
      return false
    }
    // It has been given up meanwhile.
    if (number !== lastStep.current) return false
    const { pendingFlow, generation } = accountSession.state
    const hasExpired = before.pendingFlow && !pendingFlow && generation === before.generation
    if (hasExpired) setProblem(currentTranslations().accountFlow.expired)
    return !hasExpired
  }
  const send = (given: AccountFlowInput) => run(given.tag, () => accountSession.submitFlowInput(given))
  const begin = (chosen: AccountEntryFlowType | AccountSecurityFlowType) =>
    run('start', () => accountSession.startFlow(chosen))

  const sendTyped = async (given: AccountFlowInput, found: string | undefined) => {
    if (found !== undefined) {
      setProblem(found)
      return
    }
    const present = session?.profile.email
    if (!(await send(given))) return
    setFields(emptyFields)
    const next = accountSession.state.pendingFlow
    if (next?.phase === 'newEmail') setEmail('')
    // The next thing to do is to sign in anew.
    if (next?.phase === 'completed' && type === 'changePassword') setEmail(present)
  }

  const submit = async (): Promise<void> => {
    if (!isBusy && !mayGoOn) setProblem(currentTranslations().browser.auth.external.agreementRequired)
    if (!mayGoOn) return
    const { code, password, repeated } = fields
    if (isAtEmail) {
      const present = phase === 'newEmail' ? session?.profile.email : undefined
      const found = emailProblem(givenEmail, present)
      if (found !== undefined) setProblem(found)
      else if (flow || (await begin(entry))) await send(input.submitEmail({ email: givenEmail }))
    } else if (phase === 'code') await sendTyped(input.submitCode({ code }), codeProblem(code))
    else if (phase === 'newPassword') {
      const found = type === 'passwordLogin' ? undefined : newPasswordProblem(password, repeated)
      await sendTyped(input.submitPassword({ password }), found)
    } else if (phase === 'confirmDeletion' && (await confirmDeletion())) await send(input.confirmDeletion())
  }

  const giveUp = async () => {
    lastStep.current++
    setProblem(undefined)
    await accountSession.giveFlowUp()
  }
  const cancel = async () => {
    const isAction = isAccountAction(type)
    await giveUp()
    if (isAction) onClose()
  }
  /** Whoever has begun otherwise gives that up first. */
  const enterBy = async (chosen: AccountEntryFlowType) => {
    await giveUp()
    setFields(emptyFields)
    setEntry(chosen)
  }

  const follow = useEffectEvent(async () => {
    setIsFollowing(true)
    try {
      await accountSession.resumeFlow()
    } catch (error) {
      if (!isNetworkFailure(error)) setProblem(describeAccountError(error))
    }
    setIsFollowing(false)
  })
  const isWorking = phase === 'processing'
  useEffect(() => {
    if (!isWorking) return
    const timer = setInterval(() => void follow(), followEachMs)
    return () => clearInterval(timer)
  }, [isWorking])

  const isWaiting = isWorking || (transitionRunning && !isElsewhere)
  useEffect(() => authFlowDiagnostics.waitOnPage(isWaiting), [isWaiting])

  const beginAction = useEffectEvent(() => void (action && begin(action)))
  useEffect(() => beginAction(), [])
  const end = useEffectEvent(onClose)
  const isSignedIn = session !== undefined && flow === undefined && action === undefined
  useEffect(() => {
    if (!isSignedIn) return
    setEmail(undefined)
    end()
  }, [isSignedIn, setEmail])

  return {
    ...{ type, phase, flow, entry, isBusy, isAtEmail, isEmailLocked, mayGoOn, hasAgreed, problem, fields },
    email: isEmailLocked ? givenEmail : email,
    setEmail,
    setIsElsewhere,
    showExternalFailure: (error: ExternalAuthError) => setProblem(describeExternalAuthFailure(error)),
    toggleAgreement() {
      setHasAgreed(!hasAgreed)
      setProblem(undefined)
    },
    change: (changed: Partial<typeof emptyFields>) => setFields({ ...fields, ...changed }),
    canSubmit: mayGoOn && !(isAtEmail && givenEmail === ''),
    submit,
    cancel,
    enterBy,
    retry: () => void (action && begin(action)),
    recoverPassword: () => void begin('recoverPassword'),
    resendCode: () => void send(input.resendCode()),
    changeEmail() {
      // Most often one letter of it is wrong.
      setEmail(flow?.codeStepText ?? email)
      void send(input.changeEmail())
    },
    checkProgress: () => void run('resume', () => accountSession.resumeFlow()),
  }
}
