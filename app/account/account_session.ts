import { atom } from 'jotai'
import {
  type AccountAuth,
  AccountFlowInput,
  type AccountFlowSnapshot,
  type AccountFlowType,
  type ClientAccountState,
  type ExternalIdentity,
} from '../../protocol/account.ts'
import { SerialTaskChain } from '../core_bridge/runtime/serial_task_chain.ts'
import { StateError } from '../platform/state_error.ts'
import { store } from '../platform/store.ts'
import { logWarning } from '../telemetry/app_logger.ts'
import { type AccountCalls, accountCalls, isAccountAction, isSecurityType } from './account_calls.ts'

export interface AccountState {
  /** Whether the core has said by now who is signed in. */
  readonly isKnown?: boolean
  readonly session?: AccountAuth | undefined
  /** Under way, or just completed and not yet seen. */
  readonly pendingFlow?: AccountFlowSnapshot | undefined
  /** Grows with each sign-in and sign-out: what was begun under an older one is no longer wanted. */
  readonly generation: number
  /** Something about the account is being changed; its buttons wait. */
  readonly transitionRunning: boolean
  /** None while they are not loaded. */
  readonly externalIdentities?: readonly ExternalIdentity[] | undefined
  /** Why the last action has failed, in words for the person. */
  readonly errorMessage?: string | undefined
}

const state = atom<AccountState>({ generation: 0, transitionRunning: false })
export const accountProvider = atom((get) => get(state))

/** Which sign-in it is; none when signed out. */
export function sessionKeyOf({ session, generation }: AccountState): string | undefined {
  return session && `${session.profile.accountId} ${generation}`
}

/** Mirrors what the core knows of the account. Whatever changes it runs alone, one after the other. */
export class AccountSessionController {
  readonly #calls: AccountCalls
  readonly #replaced = new Set<() => void>()
  readonly #doubted = new Set<() => void>()
  readonly #expired = new Set<() => void>()
  readonly #transitions = new SerialTaskChain()
  #waiting = 0
  /** Grows whenever the person gives up what is under way. */
  #givenUp = 0

  constructor(calls: AccountCalls = accountCalls) {
    this.#calls = calls
  }

  get state(): AccountState {
    return store.get(state)
  }

  /** Called when somebody else is signed in than before, or nobody. */
  onSessionReplaced(listener: () => void): () => void {
    this.#replaced.add(listener)
    return () => this.#replaced.delete(listener)
  }

  /** Called when a service has refused the session: whoever shows the account finds out for themselves. */
  onSessionDoubted(listener: () => void): () => void {
    this.#doubted.add(listener)
    return () => this.#doubted.delete(listener)
  }

  doubtSession(): void {
    for (const listener of [...this.#doubted]) listener()
  }

  /** Called when the service has ended the session. Whoever doesn't want to sign in again at once stays as they are. */
  onSessionExpired(listener: () => void): () => void {
    this.#expired.add(listener)
    return () => this.#expired.delete(listener)
  }

  noteExpiry(): void {
    for (const listener of [...this.#expired]) listener()
  }

  runAuthTransition<T>(body: () => Promise<T>): Promise<T> {
    const run = async () => {
      const before = this.state
      try {
        return await body()
      } catch (error) {
        const hasMoved = this.state.generation !== before.generation
        if (!hasMoved) await this.#resync()
        throw error
      } finally {
        if (--this.#waiting === 0) this.#change({ transitionRunning: false })
      }
    }
    if (this.#waiting++ === 0) this.#change({ transitionRunning: true })
    return this.#transitions.add(run)
  }

  restore(): Promise<void> {
    return this.runAuthTransition(async () => {
      await this.#ask(this.#calls.restore, (found) => this.#apply(found))
      store.set(state, { ...this.state, isKnown: true })
    })
  }

  startFlow(type: AccountFlowType): Promise<void> {
    return this.runAuthTransition(() =>
      this.#ask(
        () => this.#calls.start(type),
        (flow) => this.applyFlowResult(flow),
      ),
    )
  }

  submitFlowInput(input: AccountFlowInput): Promise<void> {
    return this.runAuthTransition(async () => {
      const flow = this.state.pendingFlow
      if (!flow) throw new StateError('No account flow')
      await this.#ask(
        () => this.#calls.submit(flow, input),
        (next) => this.applyFlowResult(next),
      )
    })
  }

  /** At once, whatever its server is still being asked. */
  async giveFlowUp(): Promise<void> {
    const flow = this.state.pendingFlow
    if (!flow) return
    this.#givenUp++
    try {
      await this.#calls.submit(flow, AccountFlowInput.of.cancel())
    } catch (error) {
      // The core knows it no more.
      logWarning('account_flow_cancel_failed', { scope: 'AccountSessionController', error })
    }
    this.applyFlowResult({ ...flow, phase: 'cancelled' })
  }

  resumeFlow(): Promise<void> {
    return this.runAuthTransition(async () => {
      const flow = this.state.pendingFlow
      if (!flow) return
      await this.#ask(
        () => this.#calls.resume(flow),
        (next) => this.applyFlowResult(next),
      )
    })
  }

  applyFlowResult(flow: AccountFlowSnapshot): void {
    if (flow.phase === 'completed' && isAccountAction(flow.type)) {
      this.signOutLocally()
      // The page still has to say what has been done.
      this.#change({ pendingFlow: flow })
    } else if (flow.auth) this.adoptSession(flow.auth)
    else if (flow.phase === 'cancelled' || flow.phase === 'expired') this.#change({ pendingFlow: undefined })
    else this.#change({ pendingFlow: flow })
  }

  /** A flow that the core has opened by itself, or that was there before this window. */
  applyPendingFlow(flow: AccountFlowSnapshot): void {
    const keepsSession = isSecurityType(flow.type) || (flow.type === 'externalBinding' && flow.emailFixed)
    if (this.state.session && !keepsSession) this.signOutLocally()
    this.applyFlowResult(flow)
  }

  /** Called by the page that has shown how it ended. */
  clearCompletedFlow(): void {
    if (this.state.pendingFlow?.phase === 'completed') this.#change({ pendingFlow: undefined })
  }

  adoptSession(session: AccountAuth): void {
    const accountBefore = this.state.session?.profile.accountId
    this.#change({
      ...{ session, pendingFlow: undefined, externalIdentities: undefined },
      generation: this.state.generation + 1,
    })
    if (session.profile.accountId !== accountBefore) this.#tellReplaced()
  }

  signOutLocally(): void {
    this.#change({
      ...{ session: undefined, pendingFlow: undefined, externalIdentities: undefined },
      generation: this.state.generation + 1,
    })
    this.#tellReplaced()
  }

  async logout(): Promise<void> {
    if (!this.state.session && !this.state.pendingFlow) return
    this.#givenUp++
    // It waits for nothing: a server that doesn't answer must not keep anybody signed in.
    await this.#calls.logout()
    this.signOutLocally()
  }

  async loadExternalIdentities(): Promise<void> {
    if (!this.state.session) return
    // Nothing changes by it, so nothing has to wait for it.
    await this.#ask(this.#calls.identities, (found) => this.#change({ externalIdentities: found }))
  }

  async removeExternalIdentity(id: bigint): Promise<void> {
    if (!this.state.session) return
    await this.runAuthTransition(() =>
      this.#ask(
        () => this.#calls.removeIdentity(id),
        () => {
          const left = this.state.externalIdentities?.filter((identity) => identity.id !== id)
          this.#change({ externalIdentities: left })
        },
      ),
    )
  }

  setErrorMessage(errorMessage: string | undefined): void {
    store.set(state, { ...this.state, errorMessage })
  }

  /** An answer that comes when somebody else is signed in is dropped, and so is what has been given up. */
  async #ask<T>(question: () => Promise<T>, take: (answer: T) => void): Promise<void> {
    const key = sessionKeyOf(this.state)
    const { generation } = this.state
    const givenUp = this.#givenUp
    try {
      const answer = await question()
      const isWanted = givenUp === this.#givenUp && generation === this.state.generation
      if (isWanted && sessionKeyOf(this.state) === key) take(answer)
    } catch (error) {
      if (givenUp === this.#givenUp) throw error
    }
  }

  #apply(found: ClientAccountState): void {
    const { session } = this.state
    if (found.tag === 'signedOut') {
      if (session || this.state.pendingFlow) this.signOutLocally()
    } else if (found.tag === 'authenticated') {
      const isSame = session?.profile.accountId === found.auth.profile.accountId
      if (isSame) this.#change({ session: found.auth, pendingFlow: undefined })
      else this.adoptSession(found.auth)
    } else {
      this.applyPendingFlow(found.flow)
    }
  }

  /** After a failure the core may have come further than we know. */
  async #resync(): Promise<void> {
    if (!this.state.session && !this.state.pendingFlow) return
    try {
      this.#apply(await this.#calls.restore())
    } catch (error) {
      logWarning('syncing local auth state after failure', { scope: 'AccountSessionController', error })
    }
  }

  #tellReplaced(): void {
    for (const listener of [...this.#replaced]) listener()
  }

  /** Whatever has changed, the last failure is old. */
  #change(change: Partial<AccountState>): void {
    store.set(state, { ...this.state, errorMessage: undefined, ...change })
  }
}

export const accountSession = new AccountSessionController()
