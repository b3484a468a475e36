export type AppLogSource = 'plover' | 'web' | 'swift' | 'kotlin' | 'basalt' | 'ohos'

interface Details {
  stackTrace?: string
  context?: Record<string, unknown>
  source?: AppLogSource
}

export function logError(message: string, error: unknown, scope: string, _details: Details = {}): void {
  console.error(`[${scope}] ${message}`, error)
}

export function logWarning(
  message: string,
  { scope, error }: { scope?: string; error?: unknown } = {},
): void {
  console.warn(`[${scope}] ${message}`, error ?? '')
}

export function logInfo(message: string, scope: string, _details: Pick<Details, 'source'> = {}): void {
  console.info(`[${scope}] ${message}`)
}

export function logStartupFatal(message: string, error: unknown, _details: Details = {}): void {
  console.error(`[AppStartup] ${message}`, error)
}
