import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { ActivityReport } from '../../protocol/activity.ts'
import { isErrorLevel } from '../../protocol/log/log_record.ts'
import { type AppLifecycle, type ReceiverName, telemetry } from '../../protocol/telemetry.ts'
import type { Channels } from '../channels.ts'
import type { AppRelease } from '../release.ts'
import type { Services } from '../services.ts'
import type { SupportFiles } from '../support_files.ts'
import { HostLog } from './host_log.ts'
import { type Receivers, receiverNames, receiversIn } from './receivers.ts'
import type { Reports } from './reports.ts'

interface TelemetryOptions {
  readonly supportFolder: string
  readonly windowFolder: string
  readonly files: SupportFiles
  readonly services: Services
  readonly release: AppRelease
}

/** The start has more urgent work than what waits to be sent. */
const beginAfterMs = 5000

/**
 * The log, and those who are told of it where the person has named them and agreed. Without them nothing is collected,
 * stored or sent.
 */
export class Telemetry {
  readonly log: HostLog
  readonly #options: TelemetryOptions
  readonly #folder: string
  readonly #receivers: Receivers
  readonly #beginning: NodeJS.Timeout
  #reports: Promise<Reports> | undefined
  /** Errors on their way to the disk. */
  readonly #notes = new Set<Promise<void>>()
  #agreedAtMs: number | undefined
  #reading: Promise<string | undefined> | undefined
  #isCounted = false
  #wasAway = false
  #lifecycle: AppLifecycle = 'resumed'

  constructor(options: TelemetryOptions) {
    this.#options = options
    this.#folder = join(options.supportFolder, 'analytics')
    this.#receivers = receiversIn(options.services)
    this.log = new HostLog(join(options.supportFolder, 'logs'), (record) => {
      if (!this.#receivers.faults || !isErrorLevel(record.level)) return
      void this.#keepUntilNoted(record.timestampMs, (reports) => reports.noteFault(record))
    })
    // What can't be deleted now is tried again at the next start.
    this.#beginning = setTimeout(() => this.#begin().catch(() => {}), beginAfterMs).unref()
  }

  get receivers(): readonly ReceiverName[] {
    return receiverNames(this.#receivers)
  }

  /** For the privacy page, which names them. */
  get receiverHosts() {
    const { faults, analytics, activity } = this.#receivers
    return { faults: faults?.host, analytics: analytics?.address.host, activity: activity?.host }
  }

  serve(channels: Channels): void {
    this.log.serve(channels)
    channels.serve(telemetry.begin, this.#countStart)
    channels.serve(telemetry.follow, this.#follow)
    channels.serve(telemetry.tellOfSignIn, (report) =>
      this.#keepUntilNoted(report.timestampMs, (reports) => reports.noteSignIn(report)),
    )
    channels.serve(telemetry.memory, async () =>
      (await import('./process_memory.ts')).memoryWithChildren(process.pid),
    )
    channels.serve(telemetry.clear, async () => {
      await (await this.#reports)?.clear()
      await this.#forget()
    })
  }

  /** What has been told by then is stored. */
  async close(): Promise<void> {
    clearTimeout(this.#beginning)
    await Promise.all(this.#notes)
    await (await this.#reports)?.close()
    this.log.close()
  }

  async #begin(): Promise<void> {
    if (this.receivers.length === 0) await this.#forget()
    else if (await this.#agreement()) await (await this.#load()).begin()
  }

  #forget(): Promise<void> {
    return rm(this.#folder, { recursive: true, force: true })
  }

  #keepUntilNoted(atMs: number, note: (reports: Reports) => Promise<void>): Promise<void> {
    const noted = this.#note(atMs, note).finally(() => this.#notes.delete(noted))
    this.#notes.add(noted)
    return noted
  }

  /** What is from before the consent is never sent. */
  async #note(atMs: number, note: (reports: Reports) => Promise<void>): Promise<void> {
    try {
      const agreedAtMs = await this.#agreement()
      if (!this.#receivers.faults || agreedAtMs === undefined || atMs < agreedAtMs) return
      await note(await this.#load())
    } catch (error) {
      // Told as an error, it would come here again.
      this.log.log('warning', 'fault_not_noted', { scope: 'FaultReporter', error })
    }
  }

  readonly #countStart = async (): Promise<void> => {
    if (this.#isCounted || this.receivers.length === 0 || !(await this.#agreement())) return
    this.#isCounted = true
    const reports = await this.#load()
    reports.setForeground(this.#lifecycle === 'resumed')
    await reports.count('app_started')
  }

  readonly #follow = async (lifecycle: AppLifecycle): Promise<void> => {
    this.#lifecycle = lifecycle
    const isBack = lifecycle === 'resumed' && this.#wasAway
    if (lifecycle === 'paused') this.#wasAway = true
    if (isBack) this.#wasAway = false
    const reports = await this.#reports
    reports?.setForeground(lifecycle === 'resumed')
    if (isBack) await reports?.count('app_foreground')
  }

  readonly tellOfActivity = async (report: ActivityReport): Promise<void> => {
    if (this.#receivers.activity && (await this.#agreement()))
      await (await this.#load()).tellOfActivity(report)
  }

  /** Answers in the order of the asking: an error that two have logged is told in the words of the first. */
  async #agreement(): Promise<number | undefined> {
    if (this.#agreedAtMs !== undefined) return this.#agreedAtMs
    this.#reading ??= this.#options.files.read('onboarding_completion.json').finally(() => {
      this.#reading = undefined
    })
    this.#agreedAtMs = agreedAtMs(await this.#reading)
    return this.#agreedAtMs
  }

  #load(): Promise<Reports> {
    const { windowFolder, release } = this.#options
    this.#reports ??= import('./reports.ts').then(
      ({ Reports }) =>
        new Reports({
          folder: this.#folder,
          installIdFile: join(this.#options.supportFolder, 'analytics-install-id'),
          windowFolder,
          receivers: this.#receivers,
          release,
          log: (level, message, details) => this.log.log(level, message, details),
        }),
    )
    return this.#reports
  }
}

function agreedAtMs(text = '{}'): number | undefined {
  try {
    const { initial_setup: setup } = JSON.parse(text) as { initial_setup?: { consentAgreedAtMs?: unknown } }
    const time = setup?.consentAgreedAtMs
    return typeof time === 'number' ? time : undefined
  } catch {
    return undefined
  }
}
