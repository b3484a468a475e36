import { errorKind } from '../../../protocol/error_kind.ts'
import { SyncError } from '../../../protocol/errors.ts'
import { accountServiceProvider } from '../../account/account_service.ts'
import { accountProvider, accountSession, sessionKeyOf } from '../../account/account_session.ts'
import { authErrorOf, declaredErrorOf } from '../../core_bridge/runtime/core_errors.ts'
import type { OperationResult } from '../../core_bridge/runtime/repository_support.ts'
import { appResumedProvider } from '../../platform/app_lifecycle.ts'
import { onNetworkReturn } from '../../platform/network_return.ts'
import { StateError } from '../../platform/state_error.ts'
import { store } from '../../platform/store.ts'
import { loadPreferenceValue, writePreferenceValue } from '../../settings/preferences/preference_store.ts'
import { AppLogger, logWarning } from '../../telemetry/app_logger.ts'
import { nameInForce } from '../devices/device_name.ts'
import { type SyncCalls, syncCalls } from '../sync_calls.ts'
import { readProgress, readRunResult, SyncProgressTracker, startingProgress } from './sync_progress.ts'
import {
  autoSyncInterval,
  isActive,
  lastSyncRun,
  type SyncStatus,
  syncOff,
  syncStatus,
} from './sync_status.ts'

const scope = 'SyncService'
const pollEveryMs = 200
export const autoSyncIntervals = [1, 5, 15] as const

/** What an operation was begun under: where another one or another session has come between, it changes nothing. */
interface Ticket {
  readonly generation: number
  readonly sessionKey: string | undefined
}

/** Decides when a run starts, follows it, and keeps what all screens show of it. */
export class SyncService {
  readonly #calls: SyncCalls
  #generation = 0
  #runs = 0
  #timer: ReturnType<typeof setInterval> | undefined
  #isScheduled = false
  /** Asked for while the browser was not in front. */
  #owesRun = false
  #polling: ReturnType<typeof setInterval> | undefined
  #isPollUnderWay = false
  #tracker = new SyncProgressTracker()
  #lastCancel: Promise<void> = Promise.resolve()
  #cancels = 0

  constructor(calls: SyncCalls = syncCalls) {
    this.#calls = calls
  }

  get status(): SyncStatus {
    return store.get(syncStatus)
  }

  /** Follows the browser and the account for as long as the window lives. */
  follow(): void {
    store.sub(appResumedProvider, () => this.#followFront())
    onNetworkReturn(() => {
      if (this.status.state === 'failed') this.requestSync()
    })
    accountSession.onSessionExpired(() => {
      if (this.status.enabled) void this.pauseForAuth()
    })
    let known = sessionKeyNow()
    store.sub(accountProvider, () => {
      const key = sessionKeyNow()
      if (key === known) return
      known = key
      void this.#changeSession(key).catch((error) =>
        logWarning('sync_account_restore_failed', { scope, error }),
      )
    })
  }

  /** Asks for a run, and for more of them from then on. */
  requestSync(): void {
    const { accountId, state } = this.status
    if (!accountId || !isActive(this.status) || state === 'syncing') return
    this.#schedule()
    if (isInFront()) void this.#runFor(accountId)
    else this.#owesRun = true
  }

  /** True when a run has ended well. */
  async syncNow(): Promise<boolean> {
    const { accountId } = this.status
    return accountId !== undefined && this.#runFor(accountId)
  }

  /** Finds out from what is stored how things stand. */
  async restore(): Promise<void> {
    const ticket = this.#begin()
    await this.#cancelRun()
    if (!isCurrent(ticket, this.#generation)) return
    const result = await loadPreferenceValue('cloudSync')
    if (!isCurrent(ticket, this.#generation)) return
    if (result.outcome === 'failure') return this.#fail(result.error)
    if (result.outcome === 'authHandled') return this.#publish(syncOff)
    const { enabled, accountId, lastSyncedAt, intervalMinutes } = result.value
    store.set(autoSyncInterval, intervalMinutes)
    const current = accountIdNow()
    if (!enabled) return this.#publish(syncOff)
    const known = { lastSyncedAt, accountId, enabled }
    if (accountId !== current) {
      return this.#publish(current === undefined ? { ...known, state: 'pausedAuth' } : syncOff)
    }
    this.#publish({ ...known, state: 'pendingUnlock' })
    try {
      const unlocked = await this.#calls.unlockedAccountId()
      if (!isCurrent(ticket, this.#generation) || unlocked !== accountId) return
      this.#publish({ ...known, state: lastSyncedAt ? 'synced' : 'settingUp' })
    } catch (error) {
      if (isCurrent(ticket, this.#generation)) await this.#take(error, known)
    }
  }

  /** The session that runs belonged to is over. */
  async pauseForAuth(): Promise<void> {
    this.#begin()
    store.set(lastSyncRun, undefined)
    const { enabled, lastSyncedAt, accountId } = this.status
    this.#publish(enabled ? { state: 'pausedAuth', lastSyncedAt, accountId, enabled } : syncOff)
    await this.#cancelRun()
  }

  /** Nothing is synced until the PIN is entered again. */
  async pauseUntilUnlock(): Promise<void> {
    this.#begin()
    const { enabled, lastSyncedAt, accountId } = this.status
    this.#publish(enabled ? { state: 'pendingUnlock', lastSyncedAt, accountId, enabled } : syncOff)
    await this.#cancelRun()
  }

  /** Once the vault of the account is open here. True when runs may start. */
  async enableForAccount(accountId: string): Promise<boolean> {
    const { state, accountId: before, lastSyncedAt: last } = this.status
    if (state === 'syncing' || accountId !== accountIdNow()) return false
    const lastSyncedAt = before === accountId ? last : undefined
    const ticket = this.#begin()
    await this.#cancelRun()
    if (!isCurrent(ticket, this.#generation)) return false
    const result = await this.#save({ enabled: true, accountId, lastSyncedAt })
    if (!isCurrent(ticket, this.#generation)) return false
    if (result.outcome === 'failure') this.#fail(result.error, { accountId })
    if (result.outcome !== 'success') return false
    this.#publish({ state: 'settingUp', lastSyncedAt, accountId, enabled: true })
    return true
  }

  async disable(): Promise<void> {
    const before = this.status
    const accountId = before.accountId ?? accountIdNow() ?? ''
    const ticket = this.#begin()
    store.set(lastSyncRun, undefined)
    this.#publish(syncOff)
    // First of all, so that it holds whatever becomes of the run.
    const result = await this.#save({ enabled: false, accountId, lastSyncedAt: undefined })
    // What is stored still says that it is on, and so must the switch.
    if (result.outcome === 'failure' && isCurrent(ticket, this.#generation)) {
      this.#fail(result.error, { ...before, accountId })
    }
    await this.#cancelRun()
  }

  async setAutoSyncInterval(minutes: number): Promise<void> {
    if (!(autoSyncIntervals as readonly number[]).includes(minutes)) return
    store.set(autoSyncInterval, minutes)
    const { enabled, accountId, lastSyncedAt } = this.status
    if (enabled && accountId) {
      const ticket = this.#ticket()
      const result = await this.#save({ enabled, accountId, lastSyncedAt })
      if (!isCurrent(ticket, this.#generation)) return
      if (result.outcome === 'failure') return this.#fail(result.error)
    }
    if (this.#isScheduled) this.#schedule()
  }

  async #changeSession(key: string | undefined): Promise<void> {
    await this.pauseForAuth()
    if (key === undefined || key !== sessionKeyNow()) return
    const { generation } = this.#ticket()
    await this.restore()
    if (this.#generation === generation + 1 && key === sessionKeyNow()) this.requestSync()
  }

  #followFront(): void {
    if (!isInFront()) {
      clearInterval(this.#timer)
      clearInterval(this.#polling)
      return
    }
    if (this.#isScheduled) {
      this.#schedule()
      const { lastSyncedAt } = this.status
      const isDue = lastSyncedAt && Date.now() - lastSyncedAt.getTime() >= intervalMs()
      if (this.#owesRun || isDue) this.#tick()
    }
    if (this.status.state === 'syncing') this.#followProgress()
  }

  #schedule(): void {
    clearInterval(this.#timer)
    this.#isScheduled = true
    if (isInFront()) this.#timer = setInterval(() => this.#tick(), intervalMs())
  }

  readonly #tick = () => {
    this.#owesRun = false
    void this.syncNow()
  }

  async #runFor(accountId: string): Promise<boolean> {
    const ticket = this.#ticket()
    const { lastSyncedAt, state } = this.status
    if (!isActive(this.status) || state === 'syncing' || accountId !== accountIdNow()) return false
    this.#owesRun = false
    this.#tracker = new SyncProgressTracker()
    const known = { lastSyncedAt, accountId, enabled: true }
    this.#publish({ ...known, state: 'syncing', progress: startingProgress })
    this.#followProgress()
    try {
      const result = readRunResult(await this.#runOnce())
      if (!isCurrent(ticket, this.#generation)) return false
      clearInterval(this.#polling)
      const finishedAt = new Date()
      const saved = await this.#save({ enabled: true, accountId, lastSyncedAt: finishedAt })
      if (!isCurrent(ticket, this.#generation)) return false
      if (saved.outcome === 'failure') throw saved.error
      store.set(syncStatus, { ...known, state: 'synced', lastSyncedAt: finishedAt })
      store.set(lastSyncRun, { number: ++this.#runs, result })
      return true
    } catch (error) {
      if (!isCurrent(ticket, this.#generation)) return false
      logWarning(`sync_run_failed accountId=${accountId}`, { scope, error })
      clearInterval(this.#polling)
      await this.#take(error, known)
      return false
    }
  }

  async #runOnce(): Promise<string> {
    const cancels = this.#cancels
    const name = await nameInForce(this.#calls)
    if (cancels !== this.#cancels) throw new StateError('Sync run cancelled')
    return this.#calls.runOnce(name)
  }

  /** Ends in the state that says what the person can do about it. */
  async #take(error: unknown, known: Omit<SyncStatus, 'state'>): Promise<void> {
    const declared = declaredErrorOf(error)
    const tag = SyncError.is(declared) ? declared.tag : undefined
    if (isAuthFailure(error)) {
      await this.pauseForAuth()
      return accountSession.doubtSession()
    }
    if (tag !== 'vaultNotConfigured' && tag !== 'vaultLocked') return this.#fail(error, known)
    this.#unschedule()
    if (tag === 'vaultLocked') this.#publish({ ...known, state: 'pendingUnlock' })
    else this.#publish({ ...known, state: 'needsSetup', error })
  }

  #fail(error: unknown, known: Partial<SyncStatus> = {}): void {
    const { lastSyncedAt, accountId, enabled } = { ...this.status, ...known }
    this.#publish({ state: 'failed', error, lastSyncedAt, accountId, enabled })
  }

  #followProgress(): void {
    clearInterval(this.#polling)
    if (!isInFront()) return
    void this.#poll()
    this.#polling = setInterval(() => void this.#poll(), pollEveryMs)
  }

  async #poll(): Promise<void> {
    if (this.#isPollUnderWay || this.status.state !== 'syncing') return
    const ticket = this.#ticket()
    const tracker = this.#tracker
    this.#isPollUnderWay = true
    try {
      const progress = readProgress(await this.#calls.progress())
      const isWanted = isCurrent(ticket, this.#generation) && tracker === this.#tracker
      if (isWanted && this.status.state === 'syncing' && progress.phase !== 'idle') {
        this.#publish({ ...this.status, progress: tracker.update(progress) })
      }
    } catch {
      AppLogger.log('debug', 'sync_progress_poll_failed', { scope })
    } finally {
      this.#isPollUnderWay = false
    }
  }

  /** Whatever ran before is no longer wanted. */
  #begin(): Ticket {
    this.#generation++
    this.#unschedule()
    clearInterval(this.#polling)
    return this.#ticket()
  }

  #unschedule(): void {
    clearInterval(this.#timer)
    this.#isScheduled = false
    this.#owesRun = false
  }

  #cancelRun(): Promise<void> {
    this.#cancels++
    const cancel = this.#lastCancel.then(() => this.#calls.cancel())
    this.#lastCancel = cancel.catch(() => {})
    return this.#lastCancel
  }

  #ticket(): Ticket {
    return { generation: this.#generation, sessionKey: sessionKeyNow() }
  }

  #save(
    choice: Pick<SyncStatus, 'enabled' | 'lastSyncedAt'> & { accountId: string },
  ): Promise<OperationResult<void>> {
    const { enabled, lastSyncedAt, accountId } = choice
    const intervalMinutes = store.get(autoSyncInterval)
    return writePreferenceValue('cloudSync', { enabled, accountId, lastSyncedAt, intervalMinutes })
  }

  #publish(status: SyncStatus): void {
    const { state, accountId, enabled } = this.status
    const isSame = state === status.state && accountId === status.accountId && enabled === status.enabled
    if (!isSame) {
      const step = `generation=${this.#generation} from=${state} to=${status.state}`
      const outcome = `enabled=${status.enabled} error_type=${errorKind(status.error) ?? null}`
      const message = `sync_transition account_id=${status.accountId ?? null} ${step} ${outcome}`
      AppLogger.log('debug', message, { scope })
    }
    store.set(syncStatus, status)
  }
}

export const syncService = new SyncService()

function isCurrent({ generation, sessionKey }: Ticket, now: number): boolean {
  return generation === now && sessionKey === sessionKeyNow()
}

const sessionKeyNow = () => sessionKeyOf(store.get(accountProvider))
const accountIdNow = () => store.get(accountServiceProvider)?.accountId
const isInFront = () => store.get(appResumedProvider)
const intervalMs = () => store.get(autoSyncInterval) * 60_000

function isAuthFailure(error: unknown): boolean {
  const tag = authErrorOf(error)?.tag
  return tag === 'sessionExpired' || tag === 'unauthorized'
}
