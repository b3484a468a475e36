import { logError } from '../../telemetry/app_logger.ts'

export let protectionLists: typeof import('./protection_lists.ts') | undefined

let loading: Promise<void> | undefined

/** Resolves also when the lists can't be had: people can browse without them. */
export function loadProtectionLists(): Promise<void> {
  loading ??= load()
  return loading
}

async function load(): Promise<void> {
  // They are large, and would hold up the window's next frame. The process of a page takes longer to begin.
  await new Promise((resolve) => requestIdleCallback(resolve, { timeout: 200 }))
  try {
    protectionLists = await import('./protection_lists.ts')
  } catch (error) {
    logError('protection_lists_failed', error, 'PageProtection')
  }
}
