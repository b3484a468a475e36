import type { AccountFlowInput, AccountFlowType } from '../../protocol/account.ts'
import type { ServiceFlow } from '../../protocol/account_service.ts'
import type { Caller } from '../program/callers.ts'
import { type Account, type Identity, profileOf } from './accounts.ts'
import { type FlowRow, FlowRows } from './flow_rows.ts'
import { firstPhase, hasExpired, isAtOwnAddress, isOver, isSecurityType } from './flow_stage.ts'
import { FlowSteps, type Surroundings } from './flow_steps.ts'
import { errorOf, type Refusal, refuse, refuseSession } from './refusals.ts'

const entryTypes: readonly AccountFlowType[] = ['emailLogin', 'register', 'passwordLogin', 'recoverPassword']

interface Opening {
  readonly key: string
  readonly type: AccountFlowType
  readonly sessionKey?: string | undefined
  readonly previousKey?: string | undefined
}

interface Submission {
  readonly key: string
  readonly revision: bigint
  readonly requestId: string
  readonly input: AccountFlowInput
}

/** Leads through sign-in, registration and changes of an account, one input at a time. */
export class AccountFlows {
  readonly #rows: FlowRows
  readonly #steps: FlowSteps
  readonly #with: Surroundings
  readonly #running = new Map<string, Promise<unknown>>()

  constructor(surroundings: Surroundings) {
    this.#with = surroundings
    this.#rows = new FlowRows(surroundings.db)
    this.#steps = new FlowSteps(this.#rows, surroundings)
    this.#rows.leaveMails()
  }

  open({ key, type, sessionKey, previousKey }: Opening, caller: Caller): ServiceFlow {
    const { db, accounts, limits } = this.#with
    return db.transaction(() => {
      if (this.#rows.find(key)) return this.read(key)
      if (!limits.allowFlow(caller)) refuse('tooOften')
      const deviceId = this.#deviceOf(sessionKey ?? previousKey)
      this.#endPrevious(previousKey)
      if (entryTypes.includes(type)) this.#rows.add(key, type, { deviceId })
      else if (isSecurityType(type)) {
        const session = sessionKey === undefined ? undefined : accounts.ofSession(sessionKey)
        if (!session) refuseSession()
        const { account, sessionId } = session
        const { id: accountId, email } = account
        this.#rows.add(key, type, {
          ...{ phase: firstPhase(type, email), email, accountId, sessionId, deviceId },
        })
      } else refuse('notNow')
      return this.read(key)
    })
  }

  /** For whom a provider vouches: nobody has an account for that yet, or it is one without an address. */
  openForIdentity(key: string, { provider, subject }: Identity, account: Account | undefined): ServiceFlow {
    const type = account ? 'accountUpgrade' : 'externalBinding'
    this.#rows.add(key, type, { provider, subject, accountId: account?.id ?? null })
    return this.read(key)
  }

  openSignedIn(key: string, account: Account): ServiceFlow {
    this.#rows.add(key, 'emailLogin', {})
    this.#steps.signIn(this.#find(key), key, account)
    return this.read(key)
  }

  read(key: string): ServiceFlow {
    this.#steps.settleLateMails()
    const flow = this.#find(key)
    const now = Date.now()
    const { type, revision, phase, email, resendAt, expiresAt, failure } = flow
    const account = phase === 'completed' ? this.#with.accounts.ofSession(key)?.account : undefined
    return {
      type,
      revision: BigInt(revision),
      phase: hasExpired(flow) ? 'expired' : phase,
      email: email ?? undefined,
      emailFixed: isAtOwnAddress(flow),
      resendInMs: resendAt === null ? undefined : Math.max(0, resendAt - now),
      expiresInMs: Math.max(0, expiresAt - now),
      failure: failure === null ? undefined : errorOf(failure as Refusal),
      profile: account && profileOf(account),
    }
  }

  /** One after the other: the same question may come twice at once. */
  async submit(submission: Submission, caller: Caller): Promise<ServiceFlow> {
    const { key } = submission
    const before = this.#running.get(key)?.catch(() => {})
    const turn = (before ?? Promise.resolve()).then(() => this.#submitInTurn(submission, caller))
    this.#running.set(key, turn)
    try {
      return await turn
    } finally {
      if (this.#running.get(key) === turn) this.#running.delete(key)
    }
  }

  /** Whoever gives a flow up, or signs out, is done with its key. */
  leave(key: string): void {
    this.#with.db.transaction(() => {
      this.#endPrevious(key)
      this.#with.accounts.endSession(key)
    })
  }

  clearOld(): void {
    this.#steps.settleLateMails()
    this.#rows.clearOld()
  }

  async #submitInTurn({ key, revision, requestId, input }: Submission, caller: Caller): Promise<ServiceFlow> {
    const flow = this.#find(key)
    const known = this.#rows.answerTo(flow.id, requestId)
    if (known?.failure) refuse(known.failure as Refusal)
    if (known || hasExpired(flow)) return this.read(key)
    if (BigInt(flow.revision) !== revision) refuse('changedMeanwhile')
    const step = isOver(flow) ? undefined : this.#steps.stepFor(input, { flow, key, requestId, caller })
    if (!step) refuse('notNow')
    await step()
    return this.read(key)
  }

  /** Known by the session that it has or had, or by the flow before. */
  #deviceOf(key: string | undefined): number | null {
    if (key === undefined) return null
    return this.#rows.find(key)?.deviceId ?? this.#with.accounts.deviceWith(key) ?? null
  }

  #endPrevious(key: string | undefined): void {
    const previous = key === undefined ? undefined : this.#rows.find(key)
    if (previous && !isOver(previous)) this.#rows.end(previous.id, 'cancelled')
  }

  #find(key: string): FlowRow {
    return this.#rows.find(key) ?? refuse('noFlow')
  }
}
