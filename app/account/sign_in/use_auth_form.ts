import { useAtomValue } from 'jotai'
import { useEffect, useEffectEvent, useState } from 'react'
import {
  type AccountEntryFlowType,
  AccountFlowInput,
  type AccountFlowType,
  type AccountSecurityFlowType,
} from '../../../protocol/account.ts'
import { coreErrorOf } from '../../core_bridge/runtime/core_errors.ts'
import { currentTranslations } from '../../l10n/l10n.ts'
import { describeErrorForUser } from '../../shell/error_messages.ts'
import { isAccountAction, isSecurityType } from '../account_calls.ts'
import { accountProvider, accountSession } from '../account_session.ts'
import type { ExternalAuthError } from '../external/external_auth.ts'
import { describeExternalAuthFailure } from '../external/external_texts.ts'
import { confirmDeletion } from './confirm_deletion.ts'
import { codeProblem, emailProblem, newPasswordProblem } from './typed_values.ts'

const input = AccountFlowInput.of
const emptyFields = { code: '', password: '', repeated: '' }

const followEachMs = 1500

export type AuthForm = ReturnType<typeof useAuthForm>

/** What the person has typed on the sign-in page, and what each button does with it. The flow itself lives elsewhere. */
export function useAuthForm(action: AccountSecurityFlowType | undefined, onClose: () => void) {
  const { pendingFlow: flow, session, transitionRunning } = useAtomValue(accountProvider)
  /** How somebody begins who hasn't begun yet. */
  const [entry, setEntry] = useState<AccountEntryFlowType>(() =>
    flow?.type === 'register' || flow?.type === 'passwordLogin' ? flow.type : 'emailLogin',
  )
  const [email, setEmail] = useState(flow?.codeStepText ?? '')
  const [fields, setFields] = useState(emptyFields)
  const [hasAgreed, setHasAgreed] = useState(false)
  const [problem, setProblem] = useState<string>()
  /** Nobody has pressed anything: no button waits for it. */
  const [isFollowing, setIsFollowing] = useState(false)
  /** Another provider is asking the person. */
  const [isElsewhere, setIsElsewhere] = useState(false)
  const isBusy = (transitionRunning && !isFollowing) || isElsewhere

  const type: AccountFlowType = flow?.type ?? action ?? entry
  const phase = flow?.phase
  const isAtEmail = phase === undefined || phase === 'email' || phase === 'newEmail'
  const isEmailLocked = phase === 'email' && (flow?.emailFixed || isSecurityType(type))
  const typedEmail = (isEmailLocked ? (flow?.codeStepText ?? '') : email).trim()
  const mayGoOn = !isBusy && (hasAgreed || isAccountAction(type))

  /** Answers whether the flow goes on, or has ended as it was to. */
  const run = async (step: () => Promise<void>, isEnd = false): Promise<boolean> => {
    const before = accountSession.state
    setProblem(undefined)
    try {
      await step()
    } catch (error) {
      const isPassword = phase === 'newPassword'
      setProblem(describeErrorForUser(error, isPassword ? { authFlow: type } : {}))
      // Once more with the same words it is the same request, and nothing happens twice.
      if (!isNetworkFailure(error)) setFields(emptyFields)
      return false
    }
    const { pendingFlow, generation } = accountSession.state
    const hasExpired = !isEnd && before.pendingFlow && !pendingFlow && generation === before.generation
    if (hasExpired) setProblem(currentTranslations().accountFlow.expired)
    return !hasExpired
  }
  const send = (given: AccountFlowInput) =>
    run(() => accountSession.submitFlowInput(given), given.tag === 'cancel')
  const begin = (chosen: AccountEntryFlowType | AccountSecurityFlowType) =>
    run(() => accountSession.startFlow(chosen))

  const sendTyped = async (given: AccountFlowInput, found: string | undefined) => {
    if (found !== undefined) {
      setProblem(found)
      return
    }
    if (!(await send(given))) return
    setFields(emptyFields)
    if (accountSession.state.pendingFlow?.phase === 'newEmail') setEmail('')
  }

  const submit = async (): Promise<void> => {
    if (!mayGoOn) return
    const { code, password, repeated } = fields
    if (isAtEmail) {
      const found = emailProblem(typedEmail)
      if (found !== undefined) setProblem(found)
      else if (flow || (await begin(entry))) await send(input.submitEmail({ email: typedEmail }))
    } else if (phase === 'code') await sendTyped(input.submitCode({ code }), codeProblem(code))
    else if (phase === 'newPassword') {
      const found = type === 'passwordLogin' ? undefined : newPasswordProblem(password, repeated)
      await sendTyped(input.submitPassword({ password }), found)
    } else if (phase === 'confirmDeletion' && (await confirmDeletion())) await send(input.confirmDeletion())
  }

  const cancel = async () => {
    const isAction = isAccountAction(type)
    if ((await send(input.cancel())) && isAction) onClose()
  }
  /** Whoever has begun otherwise gives that up first. */
  const enterBy = async (chosen: AccountEntryFlowType) => {
    if (flow && !(await send(input.cancel()))) return
    setProblem(undefined)
    setFields(emptyFields)
    setEntry(chosen)
  }

  const follow = useEffectEvent(async () => {
    setIsFollowing(true)
    try {
      await accountSession.resumeFlow()
    } catch (error) {
      if (!isNetworkFailure(error)) setProblem(describeErrorForUser(error))
    }
    setIsFollowing(false)
  })
  const isWorking = phase === 'processing'
  useEffect(() => {
    if (!isWorking) return
    const timer = setInterval(() => void follow(), followEachMs)
    return () => clearInterval(timer)
  }, [isWorking])

  const beginAction = useEffectEvent(() => void (action && begin(action)))
  useEffect(() => beginAction(), [])
  const end = useEffectEvent(onClose)
  const isSignedIn = session !== undefined && flow === undefined && action === undefined
  useEffect(() => {
    if (isSignedIn) end()
  }, [isSignedIn])

  return {
    ...{ type, phase, flow, entry, isBusy, isAtEmail, isEmailLocked, mayGoOn, hasAgreed, problem, fields },
    email: isEmailLocked ? typedEmail : email,
    setEmail,
    setIsElsewhere,
    showExternalFailure: (error: ExternalAuthError) => setProblem(describeExternalAuthFailure(error)),
    toggleAgreement: () => setHasAgreed(!hasAgreed),
    change: (changed: Partial<typeof emptyFields>) => setFields({ ...fields, ...changed }),
    canSubmit: mayGoOn && !(isAtEmail && typedEmail === ''),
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
    checkProgress: () => void run(() => accountSession.resumeFlow()),
  }
}

function isNetworkFailure(error: unknown): boolean {
  return coreErrorOf(error)?.kind.tag === 'network'
}
