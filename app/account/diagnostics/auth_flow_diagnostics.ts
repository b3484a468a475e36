import type { SignInReport } from '../../../protocol/sign_in_report.ts'
import { telemetry } from '../../../protocol/telemetry.ts'
import { authErrorOf, coreErrorOf } from '../../core_bridge/runtime/core_errors.ts'
import { appResumedProvider } from '../../platform/app_lifecycle.ts'
import { tellHost } from '../../platform/host_channels.ts'
import { startRecord } from '../../platform/start_record.ts'
import { store } from '../../platform/store.ts'
import type { ExternalAuthError, ExternalAuthIntent } from '../external/external_auth.ts'
import {
  type AuthEntryPoint,
  type AuthFlowStage,
  durationBucket,
  keepStep,
  newId,
  type SignInRecord,
  shortCode,
  snakeCase,
  trimSteps,
} from './sign_in_record.ts'
import { UserWait } from './user_wait.ts'

type Facts = SignInReport['facts']
type Outcome = 'succeeded' | 'failed' | 'cancelled'

const mostRecords = 16
const mostStalls = 4
const patienceMs = 30_000
const typingPatienceMs = 120_000
const knownProviders = ['huawei', 'apple', 'wechat']
/** The person's own doing, or an answer to them. */
const expectedErrors: readonly ExternalAuthError[] = [
  'cancelled',
  'accountLinkRejected',
  'associationConflict',
]

interface Surroundings {
  readonly isActive: () => boolean
  readonly send: (report: SignInReport) => void
}

interface Followed {
  readonly record: SignInRecord
  readonly wait: UserWait
}

/**
 * Keeps the steps of each sign-in, so that one that is stuck or fails can be told to whoever is told of faults. Where
 * nobody is, it keeps nothing.
 */
export class AuthFlowDiagnostics {
  readonly #around: Surroundings
  readonly #pageVisits = new Map<string, Followed>()
  readonly #attempts = new Map<string, Followed>()
  readonly #stalls = new Map<string, number>()
  #appSessionId: string | undefined
  #accountId: string | undefined

  constructor(around: Surroundings) {
    this.#around = around
    store.sub(appResumedProvider, () => this.#followLifecycle(store.get(appResumedProvider)))
  }

  startPageFlow(entryPoint: AuthEntryPoint): string | undefined {
    if (!this.#around.isActive()) return undefined
    this.#appSessionId ??= newId()
    const id = newId()
    const visit = this.#follow(this.#pageVisits, {
      ...{ id, pageVisitId: id, page: 'accountLogin', entryPoint, isAttempt: false },
    })
    this.#note(visit.record, 'auth_page_shown')
    return id
  }

  endPageFlow(id: string | undefined): void {
    const visit = this.#pageVisits.get(id ?? '')
    if (!visit) return
    visit.wait.end()
    const duration_bucket = durationBucket(performance.now() - visit.record.startedAtMs)
    this.#note(visit.record, 'auth_flow_closed', { close_reason: 'page_disposed', duration_bucket })
    this.#pageVisits.delete(visit.record.id)
    this.#stalls.delete(visit.record.id)
    for (const [attemptId, { record, wait }] of this.#attempts) {
      if (record.pageVisitId !== id) continue
      wait.end()
      this.#attempts.delete(attemptId)
    }
  }

  /** Somebody on the sign-in page waits for an answer, or has got one. */
  waitOnPage(isWaiting: boolean): void {
    const visit = this.#openPage()
    if (isWaiting) visit?.wait.begin(patienceMs, store.get(appResumedProvider))
    else visit?.wait.end()
  }

  buttonShown(providerKey: string): void {
    const record = this.#openPage()?.record
    const provider = providerName(providerKey)
    if (!record || record.shownProviders.has(provider)) return
    record.shownProviders.add(provider)
    this.#note(record, 'auth_button_shown', { provider, enabled: true })
  }

  buttonTapped(providerKey: string): void {
    const record = this.#openPage()?.record
    if (record)
      this.#note(record, 'auth_button_tapped', { provider: providerName(providerKey), origin: 'window' })
  }

  /** One question to the account's service, and what has come of it. */
  async followRequest<T>(
    operation: string,
    ask: () => Promise<T>,
    outcomeOf: (answer: T) => string = () => 'succeeded',
  ): Promise<T> {
    const record = this.#openPage()?.record
    if (!record) return ask()
    const client_request_id = newId()
    const beganAt = performance.now()
    const finish = (outcome: string, status_class: string) => {
      const duration_bucket = durationBucket(performance.now() - beganAt)
      const facts = { operation, client_request_id, outcome, status_class, duration_bucket }
      this.#note(record, 'auth_request_finished', facts)
    }
    this.#note(record, 'auth_request_started', { operation, client_request_id })
    try {
      const answer = await ask()
      finish(outcomeOf(answer), '2xx')
      return answer
    } catch (error) {
      finish('failed', statusClassOf(error))
      throw error
    }
  }

  startAttempt(intent: ExternalAuthIntent, providerKey: string): string | undefined {
    if (!this.#around.isActive()) return undefined
    const page = this.#openPage()?.record
    const id = newId()
    const { record } = this.#follow(this.#attempts, {
      ...{ id, pageVisitId: page?.id ?? '', page: page?.page ?? 'unknown' },
      ...{ entryPoint: page?.entryPoint ?? 'unknown', isAttempt: true },
      ...{ provider: providerName(providerKey), intent },
      ...(page && { originMs: page.originMs, steps: page.steps, sequence: page.sequence }),
    })
    this.#note(record, 'auth_attempt_started')
    this.markStage(id, 'nativeAuthorization')
    return id
  }

  markStage(attemptId: string | undefined, stage: AuthFlowStage): void {
    const attempt = this.#attempts.get(attemptId ?? '')
    if (!attempt || attempt.record.endedAtMs !== undefined) return
    const isNew = attempt.record.stage !== stage
    attempt.record.stage = stage
    if (stage === 'serverAuth' && isNew) this.#note(attempt.record, 'auth_credential_ready')
    const budgetMs = stage === 'associationInput' ? typingPatienceMs : patienceMs
    attempt.wait.begin(budgetMs, store.get(appResumedProvider))
  }

  finishAttempt(attemptId: string | undefined, outcome: Outcome, error?: ExternalAuthError): void {
    const attempt = this.#attempts.get(attemptId ?? '')
    if (!attempt) return
    const { record, wait } = attempt
    this.#attempts.delete(record.id)
    wait.end()
    record.endedAtMs = performance.now()
    const reason_code = error ? snakeCase(error) : 'none'
    const duration_bucket = durationBucket(record.endedAtMs - record.startedAtMs)
    const facts = { outcome, reason_code, duration_bucket, had_stall: record.hadStall }
    this.#note(record, 'auth_attempt_finished', facts)
    if (outcome === 'failed' && !(error && expectedErrors.includes(error)))
      this.#report(record, 'auth_attempt_finished', reason_code, 'error')
  }

  /** Who is signed in, by number. */
  bindAccount(accountId: number | undefined): void {
    const bound = accountId === undefined ? undefined : String(accountId)
    if (bound === this.#accountId) return
    this.#accountId = bound
    if (bound === undefined) return
    const open = this.#pageVisits.size > 0 ? this.#pageVisits : this.#attempts
    for (const { record } of open.values()) this.#note(record, 'auth_identity_bound')
  }

  #follow(
    table: Map<string, Followed>,
    given: Pick<SignInRecord, 'id' | 'pageVisitId' | 'page' | 'entryPoint' | 'isAttempt'> &
      Partial<SignInRecord>,
  ): Followed {
    const [oldest] = table.values()
    if (oldest && table.size >= mostRecords) {
      oldest.wait.end()
      table.delete(oldest.record.id)
    }
    const now = performance.now()
    const record: SignInRecord = {
      ...{ startedAtMs: now, originMs: now, steps: [], sequence: 0 },
      ...{ stage: 'beforeAttempt', hadStall: false, shownProviders: new Set() },
      ...given,
    }
    const followed = { record, wait: new UserWait((waitedMs) => this.#stall(record, waitedMs)) }
    table.set(record.id, followed)
    return followed
  }

  #openPage(): Followed | undefined {
    return [...this.#pageVisits.values()].at(-1)
  }

  #stall(record: SignInRecord, waitedMs: number): void {
    const last_stage = snakeCase(record.stage)
    const elapsed_ms = Math.round(waitedMs)
    if (record.stage === 'associationInput') {
      // They are typing.
      this.#noteBoundary(record, 'user_wait_observed', { elapsed_ms, last_stage })
      return
    }
    const stalls = this.#stalls.get(record.pageVisitId) ?? 0
    if (stalls >= mostStalls) return
    if (record.pageVisitId !== '') this.#stalls.set(record.pageVisitId, stalls + 1)
    record.hadStall = true
    const name = record.isAttempt ? 'auth_attempt_stalled' : 'auth_interaction_stalled'
    this.#note(record, name, { duration_bucket: durationBucket(waitedMs) })
    const level = record.provider === 'huawei' ? 'error' : 'warning'
    this.#report(record, name, 'no_result_observed', level, { elapsed_ms })
  }

  #followLifecycle(isResumed: boolean): void {
    for (const { record, wait } of [...this.#pageVisits.values(), ...this.#attempts.values()]) {
      wait.pause()
      const lifecycle_state = isResumed ? 'resumed' : 'background'
      if (record.isAttempt)
        this.#noteBoundary(record, 'lifecycle_changed', {
          lifecycle_state,
          last_stage: snakeCase(record.stage),
        })
      if (isResumed) wait.resume()
    }
  }

  #noteBoundary(record: SignInRecord, boundary: string, facts: Facts): void {
    this.#note(record, 'auth_boundary_observed', { boundary, ...facts })
  }

  #note(record: SignInRecord, name: string, facts: Facts = {}): void {
    const elapsedMs = Math.round(performance.now() - record.originMs)
    const sequence = ++record.sequence
    keepStep(record, { name, elapsedMs, facts: { ...this.#about(record), ...facts, sequence } })
    trimSteps([...this.#pageVisits.values(), ...this.#attempts.values()].map((each) => each.record))
  }

  #report(record: SignInRecord, name: string, code: string, level: SignInReport['level'], facts: Facts = {}) {
    const { pageVisitId, isAttempt, id, hadStall, steps, stage } = record
    this.#around.send({
      ...{ timestampMs: Date.now(), level, name, code, stage: snakeCase(stage), steps },
      facts: {
        ...(this.#appSessionId && { app_session_id: this.#appSessionId }),
        ...this.#about(record),
        ...(pageVisitId && { page_visit_id: pageVisitId }),
        ...(isAttempt && { attempt_id: id }),
        had_stall: hadStall,
        ...facts,
      },
    })
  }

  #about({ id, pageVisitId, page, entryPoint, provider, intent, stage }: SignInRecord): Facts {
    const auth_flow_id = pageVisitId || id
    return {
      ...{ schema_version: 1, auth_flow_id, diagnostic_code: shortCode(auth_flow_id) },
      ...(this.#accountId !== undefined && { account_id: this.#accountId }),
      ...{ page: snakeCase(page), entry_point: snakeCase(entryPoint) },
      ...(provider && { provider }),
      ...(intent && { intent }),
      stage: snakeCase(stage),
    }
  }
}

export const authFlowDiagnostics = new AuthFlowDiagnostics({
  isActive: () => startRecord.receivers?.includes('faults') ?? false,
  send: (report) => tellHost(telemetry.tellOfSignIn, report),
})

function statusClassOf(error: unknown): string {
  if (coreErrorOf(error)?.kind.tag === 'network') return 'network'
  const refusal = authErrorOf(error)
  if (refusal?.tag === 'server') return `${Math.floor(refusal.status / 100)}xx`
  return refusal?.tag === 'sessionExpired' ? '4xx' : 'unknown'
}

function providerName(key: string): string {
  return knownProviders.includes(key) ? key : 'other'
}
