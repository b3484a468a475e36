import { randomBytes } from 'node:crypto'
import type { AppRelease } from '../release.ts'
import type { Receiver } from './waiting_reports.ts'

const usageEvents = ['app_started', 'app_foreground'] as const
export type UsageEventName = (typeof usageEvents)[number]

/** In the form in which the analytics server takes it. */
export interface UsageEvent {
  readonly timestamp: string
  readonly sessionId: string
  readonly eventName: UsageEventName
  readonly systemProps: Readonly<Record<string, string | boolean>>
  readonly props: Readonly<Record<string, string>>
}

const sessionMs = 60 * 60 * 1000
const keptMs = 23 * 60 * 60 * 1000

export class UsageEvents {
  readonly #release: AppRelease
  readonly #environment: string
  #session = { id: '', lastEventAtMs: Number.NEGATIVE_INFINITY }

  constructor(release: AppRelease, environment: string) {
    this.#release = release
    this.#environment = environment
  }

  /** Events of one session are less than an hour apart. */
  create(eventName: UsageEventName): UsageEvent {
    const now = Date.now()
    const isOver = now - this.#session.lastEventAtMs >= sessionMs
    this.#session = { id: isOver ? newSessionId() : this.#session.id, lastEventAtMs: now }
    const { appVersion, buildNumber } = this.#release
    return {
      timestamp: new Date(now).toISOString(),
      sessionId: this.#session.id,
      eventName,
      systemProps: {
        osName: 'android',
        appVersion,
        appBuildNumber: buildNumber || '0',
        isDebug: false,
        sdkVersion: 'vexlan_aptabase_client@1.0.0',
      },
      props: { environment: this.#environment, app_build_number: buildNumber || '0' },
    }
  }
}

function newSessionId(): string {
  return `s${randomBytes(16).toString('hex')}`
}

export function usageReceiver(
  { address, appKey }: { readonly address: URL; readonly appKey: string },
  file: string,
): Receiver<UsageEvent> {
  return {
    scope: 'Aptabase',
    file,
    mostItems: 2000,
    keptMs,
    batchSize: 25,
    timeOf: ({ timestamp }) => Date.parse(timestamp),
    isItem: isUsageEvent,
    requestFor: (events) => ({
      url: new URL('/api/v0/events', address).href,
      headers: { 'App-Key': appKey, 'Content-Type': 'application/json; charset=UTF-8' },
      body: JSON.stringify(events),
    }),
    endsWhenRefused: true,
  }
}

function isUsageEvent(value: unknown): value is UsageEvent {
  const { timestamp, sessionId, eventName, systemProps, props } = (value ?? {}) as Partial<UsageEvent>
  const holdsTexts = (facts: unknown, longest: number) =>
    typeof facts === 'object' &&
    Object.values(facts ?? {}).every((fact) => typeof fact === 'boolean' || String(fact).length <= longest)
  return (
    usageEvents.some((known) => known === eventName) &&
    !Number.isNaN(Date.parse(String(timestamp))) &&
    typeof sessionId === 'string' &&
    sessionId.length <= 36 &&
    holdsTexts(systemProps, 100) &&
    holdsTexts(props, 100)
  )
}
