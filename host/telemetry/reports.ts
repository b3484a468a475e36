import { createHash } from 'node:crypto'
import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { ActivityReport } from '../../protocol/activity.ts'
import { isErrorLevel, type LogRecord } from '../../protocol/log/log_record.ts'
import type { SignInReport } from '../../protocol/sign_in_report.ts'
import type { AppRelease } from '../release.ts'
import { activityReceiver } from './activity_receiver.ts'
import { circumstances } from './circumstances.ts'
import { type FaultEvent, faultEvent } from './fault_event.ts'
import { faultReceiver } from './fault_receiver.ts'
import { readInstallId } from './install_identity.ts'
import { post } from './post.ts'
import { environment, type Receivers } from './receivers.ts'
import { signInEvent } from './sign_in_event.ts'
import { SourcePlaces } from './source_places.ts'
import { type UsageEvent, type UsageEventName, UsageEvents, usageReceiver } from './usage_receiver.ts'
import { type Surroundings, WaitingReports } from './waiting_reports.ts'

interface ReportOptions {
  /** Where the queues lie, each in a folder of its receiver. */
  readonly folder: string
  readonly installIdFile: string
  readonly windowFolder: string
  readonly receivers: Receivers
  readonly release: AppRelease
  readonly log: Surroundings['log']
}

const quietMs = 10_000
const rememberedFaults = 100

/** All that is sent: to each receiver what it was named for. */
export class Reports {
  readonly #release: AppRelease
  readonly #places: SourcePlaces
  readonly #usageEvents: UsageEvents
  readonly #folder: string
  readonly #installIdFile: string
  readonly #folders: string[] = []
  readonly #faults: WaitingReports<FaultEvent> | undefined
  readonly #usage: WaitingReports<UsageEvent> | undefined
  readonly #activity: WaitingReports<ActivityReport> | undefined
  #installId: Promise<string | undefined> | undefined
  readonly #lastTimes = new Map<string, number>()

  constructor({ folder, installIdFile, windowFolder, receivers, release, log }: ReportOptions) {
    const around = { post, log }
    const { faults, analytics, activity } = receivers
    const fileFor = (receiver: string, name: string) => {
      // Another address, key or environment begins with an empty queue.
      const digest = createHash('sha256').update(`${receiver}|${environment}`).digest('hex')
      this.#folders.push(digest)
      return join(folder, digest, name)
    }
    this.#folder = folder
    this.#installIdFile = installIdFile
    this.#release = release
    this.#places = new SourcePlaces(windowFolder)
    this.#usageEvents = new UsageEvents(release, environment)
    if (faults) {
      const file = fileFor(faults.href, 'faults.json')
      this.#faults = new WaitingReports(faultReceiver(faults, file, this.#places), around)
    }
    if (analytics) {
      const file = fileFor(`${analytics.address.href}|${analytics.appKey}`, 'events.json')
      this.#usage = new WaitingReports(usageReceiver(analytics, file), around)
    }
    if (activity) {
      const file = fileFor(activity.href, 'activity.json')
      this.#activity = new WaitingReports(activityReceiver(activity, file), around)
    }
  }

  get #all() {
    return [this.#faults, this.#usage, this.#activity].filter((each) => each !== undefined)
  }

  /** Goes on with what waits, and deletes what waited for others. */
  async begin(): Promise<void> {
    const stored = await readdir(this.#folder).catch(() => [])
    const left = stored.filter((name) => !this.#folders.includes(name))
    await Promise.all([
      ...left.map((name) => rm(join(this.#folder, name), { recursive: true, force: true })),
      ...this.#all.map((each) => each.begin()),
    ])
  }

  /** Errors of pages are theirs. */
  async noteFault(record: LogRecord): Promise<void> {
    if (!this.#faults || !isErrorLevel(record.level) || record.source === 'web') return
    const event = faultEvent(record, this.#release, environment)
    if (this.#isRepeated(record, event)) return
    const contexts = { ...(await circumstances(this.#release, record.environment)), ...event.contexts }
    await this.#faults.add({ ...event, contexts })
  }

  async noteSignIn(report: SignInReport): Promise<void> {
    if (!this.#faults) return
    this.#installId ??= readInstallId(this.#installIdFile)
    const about = { environment, installId: await this.#installId }
    const event = signInEvent(report, this.#release, about)
    const contexts = { ...(await circumstances(this.#release)), ...event.contexts }
    await this.#faults.add({ ...event, contexts })
  }

  async count(name: UsageEventName): Promise<void> {
    await this.#usage?.add(this.#usageEvents.create(name))
  }

  async tellOfActivity(report: ActivityReport): Promise<void> {
    await this.#activity?.add(report)
  }

  setForeground(isForeground: boolean): void {
    for (const each of this.#all) each.setForeground(isForeground)
  }

  async clear(): Promise<void> {
    await Promise.all(this.#all.map((each) => each.clear()))
  }

  async close(): Promise<void> {
    this.#places.end()
    await Promise.all(this.#all.map((each) => each.close()))
  }

  /** One error is often logged by several who meet it, and one that comes with every frame is told once in a while. */
  #isRepeated(record: LogRecord, event: FaultEvent): boolean {
    const [exception] = event.exception.values
    const frames = JSON.stringify(exception?.stacktrace?.frames)
    const { formatted: code } = event.message
    const keys = [[event.tags.stage, code, exception?.mechanism.type, exception?.type, frames].join('|')]
    if (record.stackTrace) keys.push(`${record.error}|${record.stackTrace}`)
    const isRepeated = keys.some((key) => record.timestampMs - (this.#lastTimes.get(key) ?? 0) < quietMs)
    if (isRepeated) return true
    for (const key of keys) {
      this.#lastTimes.delete(key)
      this.#lastTimes.set(key, record.timestampMs)
    }
    for (const oldest of this.#lastTimes.keys()) {
      if (this.#lastTimes.size <= rememberedFaults) break
      this.#lastTimes.delete(oldest)
    }
    return false
  }
}
