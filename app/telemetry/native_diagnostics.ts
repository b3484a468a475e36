import type { NativeLogRecord } from '../../protocol/host_channels.ts'
import type { AppLog } from './app_log.ts'
import type { AppLogLevel, AppLogSource } from './app_log_record.ts'

const levels: Readonly<Record<string, AppLogLevel>> = {
  trace: 'trace',
  debug: 'debug',
  log: 'debug',
  info: 'info',
  warn: 'warning',
  warning: 'warning',
  error: 'error',
  fatal: 'fatal',
  wtf: 'fatal',
}
const sources: readonly AppLogSource[] = ['basalt', 'swift', 'kotlin', 'web', 'ohos']

/** Files what the host or the core says of itself. Whatever is missing or unknown gets a plain value. */
export function fileNativeRecord(log: AppLog, record: NativeLogRecord): void {
  const { level = '', source, scope, message, error, stackTrace, context } = record
  if (!message) return
  log.log(levels[level.trim().toLowerCase()] ?? 'info', message, {
    scope,
    source: sources.find((known) => known === source?.trim().toLowerCase()),
    error,
    stackTrace: stackTrace || undefined,
    context: context && { ...(source !== undefined && { nativeSource: source }), ...plainEntries(context) },
  })
  if (source === 'ohos') void log.flush()
}

function plainEntries(context: Record<string, unknown>): Record<string, unknown> {
  return Object.fromEntries(
    Object.entries(context).filter(([, value]) => typeof value !== 'object' || !value),
  )
}
