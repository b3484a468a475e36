import { randomBytes } from 'node:crypto'
import type { LogRecord } from '../../protocol/log/log_record.ts'
import type { AppRelease } from '../release.ts'

type Facts = Readonly<Record<string, unknown>>

export interface Frame {
  readonly function?: string
  readonly filename: string
  readonly lineno: number
  readonly colno?: number
  readonly in_app: boolean
}

/** In the form in which crash-report servers take it. */
export interface FaultEvent {
  readonly event_id: string
  readonly timestamp: string
  readonly level: 'warning' | 'error' | 'fatal'
  readonly message: { readonly formatted: string }
  readonly release: string
  readonly environment: string
  readonly platform: string
  readonly fingerprint: readonly string[]
  readonly tags: Readonly<Record<string, string>>
  readonly contexts: Readonly<Record<string, Facts>>
  readonly exception: { readonly values: readonly FaultException[] }
  readonly breadcrumbs?: { readonly values: readonly Facts[] }
}

interface FaultException {
  readonly type: string
  readonly value: string
  readonly mechanism: { readonly type: string; readonly handled: boolean }
  readonly stacktrace?: { readonly frames: readonly Frame[] }
}

/** By the scope of those records that nobody has handled. The names are those that reports have always had. */
const kinds: Readonly<Record<string, string>> = {
  PloverError: 'plover_error',
  PlatformDispatcher: 'tarn_unhandled',
  AppStartup: 'app_startup',
}
/** What only the host has seen. */
const endings: Readonly<Record<string, string>> = {
  uncaught_error: 'android_uncaught_exception',
  core_ended: 'android_native_crash',
  window_lost: 'android_native_crash',
  window_given_up: 'android_native_crash',
  chromium_ended: 'android_native_crash',
}

/** What a record of the log says. */
export function faultEvent(
  record: LogRecord,
  { appVersion, buildNumber }: AppRelease,
  environment: string,
): FaultEvent {
  const { fault_id, frames: coreFrames, images, ...context } = contextOf(record)
  const { kind, code, stage, type, isHandled } = natureOf(record, context)
  const frames = Array.isArray(coreFrames) ? coreFrames.flatMap(coreFrame) : framesOf(record.stackTrace ?? '')
  const operation = /(?:^|\s)operation=([A-Za-z][\w.]{0,100})(?=\s|$)/.exec(record.message)?.[1]
  return {
    event_id: isEventId(fault_id) ? fault_id : randomBytes(16).toString('hex'),
    timestamp: new Date(record.timestampMs).toISOString(),
    level: record.level === 'fatal' ? 'fatal' : 'error',
    message: { formatted: code },
    release: releaseName(appVersion, buildNumber),
    environment,
    platform: 'javascript',
    fingerprint: ['{{ default }}', code, stage],
    tags: {
      app_version: appVersion,
      ...(buildNumber && { app_build_number: buildNumber }),
      stage,
      reason_code: type,
      source: record.source,
    },
    contexts: {
      application: {
        source: record.source,
        scope: stage,
        message: record.message,
        ...(operation && { operation }),
        ...context,
      },
    },
    exception: {
      values: [
        {
          type,
          value: record.error ?? 'Diagnostic reason unavailable',
          mechanism: { type: kind, handled: isHandled },
          ...(frames.length > 0 && { stacktrace: { frames } }),
        },
      ],
    },
  }
}

export function releaseName(appVersion: string, buildNumber: string): string {
  return buildNumber ? `${appVersion}+${buildNumber}` : appVersion
}

export function isEventId(value: unknown): value is string {
  return typeof value === 'string' && /^[0-9a-f]{32}$/.test(value)
}

function contextOf({ context }: LogRecord): Facts {
  return context === undefined ? {} : (JSON.parse(context) as Facts)
}

function natureOf({ scope, source, message, error }: LogRecord, context: Facts) {
  const eventWord = /^[a-z][a-z0-9]*(?:_[a-z0-9]+)+(?=\s|$)/.exec(message)?.[0]
  const errorType = reportableName(error?.split(' ')[0])
  if (source === 'basalt' && typeof context.fault_kind === 'string') {
    const isPanic = context.fault_kind === 'panic'
    const isStart = scope === 'AppStartup'
    const kind = isPanic ? 'basalt_panic' : 'basalt_error'
    return {
      kind,
      code: isStart ? 'runtime_initialization_failed' : kind,
      stage: isStart ? 'AppStartup' : 'BasaltRuntime',
      type: isPanic ? 'BasaltPanic' : (reportableName(context.returned_error_type) ?? 'BasaltError'),
      isHandled: !isPanic && !isStart,
    }
  }
  const ending = source === 'plover' ? undefined : endings[eventWord ?? '']
  if (ending) {
    const type = errorType ?? 'NativeCrash'
    return { kind: eventWord as string, code: ending, stage: 'android_native', type, isHandled: false }
  }
  const kind = kinds[scope ?? ''] ?? 'app_logger'
  return {
    kind,
    code: eventWord ?? kind,
    stage: reportableName(scope) ?? source,
    type: errorType ?? 'ApplicationError',
    isHandled: kind === 'app_logger',
  }
}

function reportableName(value: unknown): string | undefined {
  return typeof value === 'string' && /^[A-Za-z_$][\w.$<>]{0,159}$/.test(value) ? value : undefined
}

/** The outermost call first. */
function framesOf(stackTrace: string): readonly Frame[] {
  return [...stackTrace.matchAll(/^ *at (?:(.*) \()?(.*?):(\d+):(\d+)\)?$/gm)]
    .map(([, name, place = '', line, column]) => ({
      ...(name && { function: name }),
      filename: place,
      lineno: Number(line),
      colno: Number(column),
      in_app: !place.includes('node_modules'),
    }))
    .reverse()
}

/** The core names its places itself, in this order. */
function coreFrame({ instruction_addr: place }: { readonly instruction_addr?: unknown }): readonly Frame[] {
  return framesOf(`at ${place}`)
}
