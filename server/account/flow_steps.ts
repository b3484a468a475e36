import type { Database } from '../../core/runtime/database.ts'
import type { AccountFlowInput } from '../../protocol/account.ts'
import { isEmailAddress, longestPassword, shortestPassword } from '../../protocol/account_rules.ts'
import type { Caller } from '../program/callers.ts'
import type { Account, Accounts } from './accounts.ts'
import type { CodeDelivery } from './deliver_code.ts'
import { codeLifeMs, type FlowRow, type FlowRows } from './flow_rows.ts'
import { isAtOwnAddress, phaseAfterCode } from './flow_stage.ts'
import type { Asker, Limits } from './limits.ts'
import { type Refusal, refuse } from './refusals.ts'
import { hashOfCode, hashOfKey, hashOfPassword, isPassword, newCode } from './secrets.ts'

const resendAfterMs = 60_000
const tries = 5
/** After that the flow says that the mail is under way. */
const mailPatienceMs = 3000

export interface Surroundings {
  readonly db: Database
  readonly accounts: Accounts
  readonly limits: Limits
  readonly delivery: CodeDelivery
  readonly mayRegister: (email: string, caller: Caller) => boolean
}

/** Where an input meets the flow, and what it came with. */
interface Step {
  readonly flow: FlowRow
  readonly key: string
  readonly requestId: string
  readonly caller: Caller
}

/** What each input does. A step is one transaction: whenever the server ends, it has happened or it hasn't. */
export class FlowSteps {
  readonly #rows: FlowRows
  readonly #with: Surroundings
  /** Mails that have gone while the database could not be written. */
  readonly #lateMails = new Set<() => void>()

  constructor(rows: FlowRows, surroundings: Surroundings) {
    this.#rows = rows
    this.#with = surroundings
  }

  /** None where the flow waits for something else. */
  stepFor(input: AccountFlowInput, step: Step): (() => unknown) | undefined {
    const { phase, type } = step.flow
    switch (input.tag) {
      case 'cancel':
        return () => this.#once(step, () => this.#rows.end(step.flow.id, 'cancelled'))
      case 'submitEmail':
        if (!['email', 'newEmail', 'emailConflict'].includes(phase)) return undefined
        return () => this.#takeEmail(input.email, step)
      case 'submitCode':
        return phase === 'code' ? () => this.#takeCode(input.code, step) : undefined
      case 'resendCode':
        if (phase === 'processing') return () => refuse('codesTooOften')
        return phase === 'code' ? () => this.#sendCode(step.flow.email as string, step) : undefined
      case 'changeEmail': {
        const mayGoBack = ['code', 'emailConflict'].includes(phase) && !isAtOwnAddress(step.flow)
        const hasOnlyEmail = phase === 'newPassword' && type === 'passwordLogin'
        return mayGoBack || hasOnlyEmail ? () => this.#goBackToEmail(step) : undefined
      }
      case 'submitPassword':
        if (phase !== 'newPassword') return undefined
        return () =>
          type === 'passwordLogin'
            ? this.#signInWithPassword(input.password, step)
            : this.#setPassword(input.password, step)
      case 'confirmDeletion':
        return phase === 'confirmDeletion' ? () => this.#deleteAccount(step) : undefined
    }
  }

  /** From now on the flow's key is that of the session. */
  signIn({ id, provider, subject }: FlowRow, key: string, account: Account): void {
    const { accounts } = this.#with
    const identity = provider !== null && subject !== null && { provider, subject }
    if (identity && !accounts.withIdentity(identity)) accounts.link(account.id, identity)
    accounts.beginSession(account.id, hashOfKey(key))
    this.#rows.end(id, 'completed')
  }

  async #takeEmail(given: string, step: Step): Promise<void> {
    const email = given.trim().toLowerCase()
    // Codes may be shown in a terminal, and some of these make several addresses out of one.
    if (!isEmailAddress(email) || /[\p{C}<>()[\],;:\\"]/u.test(email)) refuse('invalidEmail')
    const { flow } = step
    if (isAtOwnAddress(flow) && email !== flow.email) refuse('emailConflict')
    // No code is needed to see that nothing would change.
    const isOwn = flow.accountId !== null && this.#with.accounts.get(flow.accountId)?.email === email
    if (isOwn && !isAtOwnAddress(flow)) refuse('emailConflict')
    if (flow.type !== 'passwordLogin') return this.#sendCode(email, step)
    this.#once(step, () => this.#rows.change(flow.id, { phase: 'newPassword', email }))
  }

  async #sendCode(email: string, { flow, key, requestId, caller }: Step): Promise<void> {
    const { db, limits, delivery } = this.#with
    const asker = this.#askerFor(email, { flow, caller })
    const code = this.#mayHaveCode(email, flow, caller) ? newCode() : undefined
    // A code that is asked for again belongs where the first one did.
    const isLater = flow.phase === 'code' || flow.phase === 'emailConflict'
    db.transaction(() => {
      if (!limits.allow('code', asker)) refuse('codesTooOften')
      this.#rows.change(flow.id, {
        ...{ phase: 'processing', email, triesLeft: tries },
        phaseBeforeMail: isLater ? flow.phaseBeforeMail : flow.phase,
        codeHash: code === undefined ? null : hashOfCode(code, key),
        resendAt: Date.now() + resendAfterMs,
      })
      this.#rows.noteRequest(flow.id, requestId)
    })
    const sent = delivery.send(email, code)
    const settled = sent.then((hasGone) => {
      this.#lateMails.add(() => this.#settleMail(flow.id, flow.revision + 1, hasGone, asker))
      this.settleLateMails()
    })
    await within(mailPatienceMs, settled)
  }

  /** Each until it is written down: its flow would stay where it is. */
  settleLateMails(): void {
    for (const settle of this.#lateMails) {
      try {
        settle()
        this.#lateMails.delete(settle)
      } catch (error) {
        console.error(`What came of a mail could not be kept yet: ${(error as Error).message}`)
        return
      }
    }
  }

  /** Who asks, as the limits tell people apart. */
  #askerFor(email: string, { flow, caller }: Pick<Step, 'flow' | 'caller'>): Asker {
    const { deviceId } = flow
    const isKnown = deviceId !== null && this.#with.accounts.isDeviceOf(deviceId, email)
    return { email, caller, deviceId: isKnown ? deviceId : undefined }
  }

  #settleMail(id: number, revision: number, hasGone: boolean, asker: Asker): void {
    this.#with.db.transaction(() => {
      const flow = this.#rows.get(id)
      if (flow?.phase !== 'processing' || flow.revision !== revision) return
      if (hasGone) {
        this.#rows.change(id, { phase: 'code', expiresAt: Date.now() + codeLifeMs })
        return
      }
      const failure: Refusal = 'noDelivery'
      const phase = flow.phaseBeforeMail ?? 'email'
      this.#rows.change(id, { phase, codeHash: null, resendAt: null, failure })
      this.#with.limits.takeBackCode(asker)
    })
  }

  #mayHaveCode(email: string, flow: FlowRow, caller: Caller): boolean {
    if (isAtOwnAddress(flow) || this.#with.accounts.withEmail(email)) return true
    return flow.type !== 'recoverPassword' && this.#with.mayRegister(email, caller)
  }

  #takeCode(code: string, step: Step): void {
    const { flow, key } = step
    if (flow.triesLeft <= 0) refuse('noTriesLeft')
    if (hashOfCode(code.trim(), key) !== flow.codeHash) {
      this.#once(step, () => this.#rows.takeTry(flow.id), 'invalidCode')
      refuse('invalidCode')
    }
    this.#once(step, () => {
      this.#with.limits.forgive(this.#askerFor(flow.email as string, step))
      this.#goOnAfterCode(flow, key)
    })
  }

  #goOnAfterCode(flow: FlowRow, key: string): void {
    const { accounts } = this.#with
    const email = flow.email as string
    const owner = accounts.withEmail(email)
    const phase = phaseAfterCode(flow, owner !== undefined)
    if (phase) {
      const next = { phase, codeHash: null, resendAt: null, accountId: flow.accountId ?? owner?.id ?? null }
      this.#rows.change(flow.id, phase === 'newEmail' ? { ...next, email: null } : next)
      return
    }
    const { accountId, sessionId } = flow
    if (accountId !== null) {
      accounts.setEmail(accountId, email)
      // They were begun with the address before, which may be somebody else's by now.
      this.#rows.endOthersOf(accountId, flow.id)
    }
    if (flow.type !== 'changeEmail') {
      this.signIn(flow, key, accounts.withEmail(email) ?? accounts.add(email))
      return
    }
    if (sessionId !== null) accounts.endSessionOf(sessionId)
    this.#rows.end(flow.id, 'completed')
  }

  #goBackToEmail(step: Step): void {
    const { id, phaseBeforeMail } = step.flow
    const phase = phaseBeforeMail ?? 'email'
    this.#once(step, () => this.#rows.change(id, { phase, email: null, codeHash: null, resendAt: null }))
  }

  async #signInWithPassword(password: string, step: Step): Promise<void> {
    const { accounts, limits } = this.#with
    const { flow, key } = step
    const email = flow.email as string
    const asker = this.#askerFor(email, step)
    // Before the comparison: it takes a while, and many may be asked for at once.
    if (!limits.allow('password', asker)) refuse('tooOften')
    const stored = accounts.withEmail(email)?.password ?? null
    const isRight = password.length <= longestPassword && (await isPassword(password, stored))
    const account = accounts.withEmail(email)
    if (!isRight || !account || account.password !== stored) {
      this.#once(step, () => {}, 'wrongPassword')
      refuse('wrongPassword')
    }
    this.#once(step, () => {
      limits.forgive(asker)
      this.signIn(flow, key, account)
    })
  }

  async #setPassword(password: string, step: Step): Promise<void> {
    if (password.length < shortestPassword || password.length > longestPassword) refuse('weakPassword')
    const hash = await hashOfPassword(password)
    this.#once(step, () => {
      const { accounts } = this.#with
      const accountId = step.flow.accountId as number
      accounts.setPassword(accountId, hash)
      accounts.endAllSessions(accountId)
      this.#rows.endOthersOf(accountId, step.flow.id)
      this.#rows.end(step.flow.id, 'completed')
    })
  }

  #deleteAccount(step: Step): void {
    const { id, accountId } = step.flow
    const account = this.#with.accounts.get(accountId as number) ?? refuse('changedMeanwhile')
    this.#once(step, () => {
      // Before the account takes its flows along.
      this.#rows.end(id, 'completed')
      this.#with.accounts.remove(account)
    })
    this.#with.db.emptyLog()
  }

  /** Does the step and remembers its request, or neither. */
  #once({ flow, requestId }: Step, work: () => void, failure: Refusal | null = null): void {
    this.#with.db.transaction(() => {
      // While a password was being compared, another flow may have ended this one.
      if (this.#rows.get(flow.id)?.revision !== flow.revision) refuse('changedMeanwhile')
      work()
      this.#rows.noteRequest(flow.id, requestId, failure)
    })
  }
}

async function within(patienceMs: number, work: Promise<void>): Promise<void> {
  let timer: NodeJS.Timeout | undefined
  const patience = new Promise<void>((resolve) => {
    timer = setTimeout(resolve, patienceMs)
  })
  await Promise.race([work, patience])
  clearTimeout(timer)
}
