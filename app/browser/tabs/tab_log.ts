import { AppLogger } from '../../telemetry/app_logger.ts'
import type { BrowserTabRuntime } from './browser_tab.ts'

const scope = 'BrowserTabHistory'

/** Nothing of a private tab is logged. */
export function logTabStep({ isPrivate }: BrowserTabRuntime, message: string): void {
  if (!isPrivate) AppLogger.log('debug', message, { scope })
}

export function logTabWarning({ isPrivate }: BrowserTabRuntime, message: string, error?: unknown): void {
  if (!isPrivate) AppLogger.log('warning', message, { scope, error })
}
