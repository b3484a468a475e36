import { errorKind } from '../../protocol/error_kind.ts'
import { appLog } from '../../protocol/host_channels.ts'
import type { LogDetails } from '../../protocol/log/log_record.ts'
import { telemetry } from '../../protocol/telemetry.ts'
import { callHost } from '../platform/host_channels.ts'
import { onClearLocalData } from '../platform/local_data.ts'
import { AppLog } from './app_log.ts'
import { fileRecords, fileWaitingRecords, printLine } from './log_outputs.ts'

/** The one log of the window. */
export const AppLogger = new AppLog({
  print: printLine,
  openFiles: () => callHost(appLog.open),
  writeFiles: fileRecords,
  flushFiles() {
    fileWaitingRecords()
    return callHost(appLog.flush)
  },
})
onClearLocalData(() => Promise.all([callHost(appLog.clear), callHost(telemetry.clear)]))

type ErrorDetails = Pick<LogDetails, 'stackTrace' | 'context' | 'source'>

/** A message is an event word in snake case with `key=value` pairs after it. */
export function logError(message: string, error: unknown, scope: string, details: ErrorDetails = {}): void {
  AppLogger.log('error', message, { ...details, error, scope })
}

export function logWarning(
  message: string,
  details: Pick<LogDetails, 'scope' | 'error' | 'stackTrace'> = {},
): void {
  AppLogger.log('warning', message, details)
}

export function logInfo(message: string, scope: string, details: Pick<LogDetails, 'source'> = {}): void {
  AppLogger.log('info', message, { ...details, scope })
}

export function logStartupFatal(message: string, error: unknown, details: ErrorDetails = {}): void {
  AppLogger.log('fatal', message, { ...details, error, scope: 'AppStartup' })
}

export function openLogFiles(): Promise<void> {
  return AppLogger.openLogFiles()
}

export function flushLog(): Promise<void> {
  return AppLogger.flush()
}

/** For an error that a screen survives; the description says what was under way. */
export function reportUiError(
  error: unknown,
  description = errorKind(error) ?? 'Error',
  details?: ErrorDetails,
): void {
  logError(description, error, 'PloverError', details)
}

/** For the error callbacks of React's root. */
export function reportRenderError(
  error: unknown,
  { componentStack }: { componentStack?: string | null },
): void {
  reportUiError(error, undefined, { context: { componentStack } })
}

/** Whatever nobody caught is logged; the engine goes on to report it as it would. */
export function installErrorHooks(): void {
  // Added again, the same functions count once.
  addEventListener('error', logUncaughtError)
  addEventListener('unhandledrejection', logUnhandledRejection)
}

function logUncaughtError({ error, message, filename, lineno, colno }: ErrorEvent): void {
  // Not an error: the engine puts the rest of the measuring off to the next frame.
  if (message.startsWith('ResizeObserver loop')) return
  const cause = error ?? message
  const stackTrace = cause instanceof Error ? undefined : `    at ${filename}:${lineno}:${colno}`
  logError(errorKind(cause) ?? 'Error', cause, 'PlatformDispatcher', { stackTrace })
}

function logUnhandledRejection({ reason }: PromiseRejectionEvent): void {
  logError(errorKind(reason) ?? 'Error', reason, 'PlatformDispatcher')
}
