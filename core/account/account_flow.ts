import { randomBytes } from 'node:crypto'
import {
  AccountFlowInput,
  type AccountFlowRef,
  type AccountFlowSnapshot,
  type AccountFlowType,
  ClientAccountState,
} from '../../protocol/account.ts'
import {
  openFlow,
  readFlow,
  type ServiceFlow,
  signInWithProvider,
  submitToFlow,
} from '../../protocol/account_service.ts'
import { AuthError } from '../../protocol/errors.ts'
import { fail } from '../runtime/answers.ts'
import { NetworkError } from '../runtime/faults.ts'
import type { AccountSession } from './account_session.ts'
import { type Access, authOf, snapshotOf } from './account_store.ts'
import { askAccountService } from './ask_account_service.ts'
import { refuse, statusOf } from './refusals.ts'
import { soon } from './soon.ts'

const securityTypes: readonly AccountFlowType[] = ['changePassword', 'changeEmail', 'deleteAccount']

interface Submission {
  readonly ref: AccountFlowRef
  readonly revision: bigint
  readonly requestId: string
  readonly input: AccountFlowInput
}

/** The one flow that leads to a session or changes an account. The service leads it; here it outlives a restart. */
export class AccountFlow {
  readonly #session: AccountSession
  /** The last input whose answer was lost: it may have been heard. */
  #unanswered: Submission | undefined
  #isWindowNew = true

  constructor(session: AccountSession) {
    this.#session = session
  }

  windowOpened(): void {
    this.#isWindowNew = true
  }

  async restore(): Promise<ClientAccountState> {
    void this.#session.renew().catch(() => {})
    const isWindowNew = this.#isWindowNew
    const flow = await this.#flowByNow()
    this.#isWindowNew = false
    // A window that has just opened must hear who is signed in; the flow comes back when its page does.
    const waits = flow && isUnderWay(flow) && !(isWindowNew && isSecurity(flow.type))
    const hasEndedUnheard = flow?.phase === 'completed' && !flow.auth && !isWindowNew
    return flow && (waits || hasEndedUnheard)
      ? ClientAccountState.of.pending({ flow })
      : this.#session.state()
  }

  async start(type: AccountFlowType): Promise<AccountFlowSnapshot> {
    this.#isWindowNew = false
    const { store } = this.#session
    const service = this.#session.service()
    const session = isSecurity(type) ? this.#session.current() : undefined
    if (isSecurity(type) && !session) fail(AuthError, AuthError.of.sessionExpired())
    // Its page was left, or the browser was closed.
    const standing = session && this.#row()?.type === type ? await this.#refresh() : undefined
    if (standing && isUnderWay(standing)) return standing
    const previous = this.#row()
    const key = newKey()
    const known = previous ?? store.deviceOf(service)
    const flow = await this.#session.askForFlow(service, openFlow, {
      key,
      type,
      sessionKey: session && (await store.open(session)).key,
      previousKey: known && (await store.open(known)).key,
    })
    // Whoever signs in anew has given the old session up.
    if (!session) this.#session.signOut()
    return this.#keep({ service, key }, flow)
  }

  async submit(given: Submission): Promise<AccountFlowSnapshot> {
    const row = this.#rowOf(given.ref)
    if (given.input.tag === 'cancel') {
      // At once, also where the service is gone for good.
      this.#session.leaveFlow()
      return { ...snapshotOf(row), phase: 'cancelled' }
    }
    const { service, key } = await this.#session.store.open(row)
    const lost = this.#unanswered?.ref.flowId === row.flowId ? this.#unanswered : undefined
    // Pressed once more, it is the same request: what has been done already is only answered again.
    const sent = lost && AccountFlowInput.equal(lost.input, given.input) ? lost : given
    const { revision, requestId, input } = sent
    try {
      const submission = { key, revision, requestId, input }
      const flow = await this.#session.askForFlow(service, submitToFlow, submission)
      return this.#takeOrFail(row.flowId, flow)
    } catch (error) {
      if (error instanceof NetworkError) this.#unanswered = sent
      else if (statusOf(error) === 404) return this.#expire(row)
      // The lost input had been heard, and this is another one: first the person must see where the flow stands.
      else if (lost && statusOf(error) === 409) return this.resume(given.ref)
      throw error
    }
  }

  async resume(ref: AccountFlowRef): Promise<AccountFlowSnapshot> {
    const row = this.#rowOf(ref)
    const flow = await this.#read(row)
    return flow ? this.#takeOrFail(row.flowId, flow) : this.#expire(row)
  }

  async signInWithProvider(providerKey: string, code: string): Promise<ClientAccountState> {
    const access = { service: this.#session.service(), key: newKey() }
    const vouched = { key: access.key, providerKey, code }
    const given = await askAccountService(access.service, signInWithProvider, vouched)
    this.#session.signOut()
    const flow = await this.#keep(access, given)
    return flow.auth ? this.#session.state() : ClientAccountState.of.pending({ flow })
  }

  /** Without network it stands where it stood. */
  async #flowByNow(): Promise<AccountFlowSnapshot | undefined> {
    const row = this.#row()
    if (!row) return undefined
    try {
      return await soon(this.#refresh())
    } catch {
      return Date.parse(row.expiresAt) > Date.now() ? snapshotOf(row) : undefined
    }
  }

  async #refresh(): Promise<AccountFlowSnapshot> {
    const row = this.#row() ?? refuse('otherFlow')
    const flow = await this.#read(row)
    return flow ? this.#take(row.flowId, flow) : this.#expire(row)
  }

  /** Nothing if the service has forgotten it. */
  async #read(row: FlowRow): Promise<ServiceFlow | undefined> {
    const { service, key } = await this.#session.store.open(row)
    try {
      return await this.#session.askForFlow(service, readFlow, { key })
    } catch (error) {
      if (statusOf(error) === 404) return undefined
      throw error
    }
  }

  #expire(row: FlowRow): AccountFlowSnapshot {
    this.#session.store.removeFlow()
    return { ...snapshotOf(row), phase: 'expired' }
  }

  async #keep(access: Access, flow: ServiceFlow): Promise<AccountFlowSnapshot> {
    const { store } = this.#session
    const flowId = crypto.randomUUID()
    store.addFlow({ service: access.service, sealedKey: await store.seal(access) }, flowId, flow)
    return this.#take(flowId, flow)
  }

  #takeOrFail(flowId: string, flow: ServiceFlow): AccountFlowSnapshot {
    const snapshot = this.#take(flowId, flow)
    if (flow.failure) fail(AuthError, flow.failure)
    return snapshot
  }

  /** Keeps what the service says about the flow, and does here what has come of it. */
  #take(flowId: string, flow: ServiceFlow): AccountFlowSnapshot {
    const { store } = this.#session
    const row = this.#row()
    if (row?.flowId !== flowId) refuse('otherFlow')
    this.#unanswered = undefined
    store.updateFlow(flow)
    const snapshot = snapshotOf(this.#row() ?? row)
    if (flow.profile) {
      store.beginSession(row, flow.profile)
      const session = this.#session.current()
      return { ...snapshot, auth: session && authOf(session) }
    }
    // Whatever a flow has completed without a new session has ended the old one.
    if (flow.phase === 'completed') this.#session.signOut()
    else if (!isUnderWay(snapshot)) store.removeFlow()
    return snapshot
  }

  #row() {
    const flow = this.#session.store.flow()
    return flow?.service === this.#session.address ? flow : undefined
  }

  #rowOf({ flowId }: AccountFlowRef): FlowRow {
    const row = this.#row()
    return row?.flowId === flowId ? row : refuse('otherFlow')
  }
}

type FlowRow = NonNullable<ReturnType<AccountSession['store']['flow']>>

function newKey(): string {
  return randomBytes(32).toString('hex')
}

function isSecurity(type: AccountFlowType): boolean {
  return securityTypes.includes(type)
}

function isUnderWay({ phase }: AccountFlowSnapshot): boolean {
  return phase !== 'completed' && phase !== 'cancelled' && phase !== 'expired'
}
