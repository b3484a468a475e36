import type { LogLevel, LogSource } from './log_record.ts'

/** How files and console write the same things. */
export function levelWord(level: LogLevel): string {
  return level === 'warning' ? 'WARN' : level.toUpperCase()
}

export function sourceWord(source: LogSource): string {
  return source.toUpperCase()
}

/** `2026-01-31T23:59:59.123` by the clock on the wall. */
export function localTime(timeMs: number): string {
  return new Date(timeMs - new Date(timeMs).getTimezoneOffset() * 60_000).toISOString().slice(0, -1)
}

export function scopeTag(scope = ''): string {
  return scope.trim() && `[${scope.trim()}] `
}
