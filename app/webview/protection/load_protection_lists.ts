import { logError } from '../../telemetry/app_logger.ts'

export let protectionLists: typeof import('./protection_lists.ts') | undefined

let loading: Promise<void> | undefined

/** Resolves also when the lists can't be had: people can browse without them. */
export function loadProtectionLists(): Promise<void> {
  loading ??= import('./protection_lists.ts').then(
    (lists) => {
      protectionLists = lists
    },
    (error) => logError('protection_lists_failed', error, 'PageProtection'),
  )
  return loading
}
