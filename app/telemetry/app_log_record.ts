/** Severities in order. */
export const levelValues = {
  trace: 1000,
  debug: 2000,
  info: 3000,
  warning: 4000,
  error: 5000,
  fatal: 6000,
} as const
export type AppLogLevel = keyof typeof levelValues

/** The layer that said it; `plover` is the application itself. */
export type AppLogSource = 'plover' | 'web' | 'swift' | 'kotlin' | 'basalt' | 'ohos'

export interface AppLogRecord {
  readonly timestamp: Date
  readonly level: AppLogLevel
  readonly source: AppLogSource
  readonly message: string
  readonly scope?: string | undefined
  readonly error?: unknown
  readonly stackTrace?: string | undefined
  readonly context?: Readonly<Record<string, unknown>> | undefined
  /** How things stood when an error was logged; empty below that. */
  readonly environment: Readonly<Record<string, unknown>>
}

export function isErrorLevel(level: AppLogLevel): boolean {
  return levelValues[level] >= levelValues.error
}
