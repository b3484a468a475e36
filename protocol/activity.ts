import { CoreFault } from './faults.ts'
import {
  bool,
  enumeration,
  handle,
  int64,
  newHandle,
  operation,
  optional,
  record,
  text,
  uint32,
  type ValueOf,
} from './wire/wire.ts'

/** That the browser is in use: the window says so, the core makes one report of it, and the host sends that. */

export const ActivityPlatform = enumeration('ActivityPlatform', ['ios', 'android', 'harmonyOs'])
export const ActivitySurface = enumeration('ActivitySurface', ['main', 'customTab'])
export type ActivitySurface = ValueOf<typeof ActivitySurface>
export const ActivityEnvironment = enumeration('ActivityEnvironment', ['development', 'production'])
export const ActivityAuthMode = enumeration('ActivityAuthMode', [
  'anonymousAtObservation',
  'accountClaim',
  'authContextUnavailable',
])

export const ActivityCaptureInput = record('ActivityCaptureInput', {
  /** Whether anybody has tried to read what follows about the device. */
  deviceFactsRead: bool,
  platform: ActivityPlatform,
  surface: ActivitySurface,
  appVersion: text,
  appBuild: text,
  deviceManufacturer: optional(text),
  deviceModel: optional(text),
  deviceModelName: optional(text),
  osVersion: optional(text),
  authMode: ActivityAuthMode,
  accountId: optional(int64),
  authContextId: optional(text),
})
export type ActivityCaptureInput = ValueOf<typeof ActivityCaptureInput>

export const ActivityCollectorSchedule = record('ActivityCollectorSchedule', {
  tickSeconds: uint32,
  retryBaseSeconds: uint32,
  retryMaxSeconds: uint32,
  retryJitterSeconds: uint32,
})

const collector = handle('ActivityCollector')

export const openActivityCollector = operation(50, 'activity.open', {
  takes: { directory: text, environment: ActivityEnvironment },
  gives: newHandle('ActivityCollector'),
  fails: CoreFault,
})
export const activitySchedule = operation(52, 'activity.schedule', {
  takes: { collector },
  gives: ActivityCollectorSchedule,
})
export const recordActivity = operation(49, 'activity.record', {
  takes: { collector, input: ActivityCaptureInput, stamp: handle('ActivityCaptureStamp') },
  fails: CoreFault,
})

/** What the core hands to the host, to be sent once. */
export interface ActivityReport {
  readonly id: string
  readonly kind: 'observation' | 'source'
  readonly timestamp: string
  readonly installationId: string
  readonly [fact: string]: unknown
}
