import { store } from '../../platform/store.ts'
import { logError } from '../../telemetry/app_logger.ts'
import { loadUserScriptExecutionBundle, type UserScriptInjectionBundle } from './execution_bundle.ts'
import { browserUserScriptInjectionSnapshotProvider, installUserScriptBundle } from './injection_snapshot.ts'
import { reregisterAllPages } from './registration.ts'

const emptyBundle: UserScriptInjectionBundle = {
  host: { installScript: '', probeScript: '', debugOverlayScript: '' },
  plugins: [],
}

let loading: Promise<void> | undefined
let isAskedAgain = false

export async function ensureInjectionSnapshot(): Promise<void> {
  if (!store.get(browserUserScriptInjectionSnapshotProvider)) await refreshInjectionSnapshot()
}

/** One load at a time. Whoever asks during one gets exactly one more after it. */
export function refreshInjectionSnapshot(): Promise<void> {
  if (loading) isAskedAgain = true
  loading ??= loadUntilCurrent().finally(() => {
    loading = undefined
  })
  return loading
}

async function loadUntilCurrent(): Promise<void> {
  do {
    isAskedAgain = false
    await loadInjectionSnapshot()
  } while (isAskedAgain)
}

/** A failed load leaves what is installed; without anything, pages open all the same, without our plugins. */
async function loadInjectionSnapshot(): Promise<void> {
  const result = await loadUserScriptExecutionBundle()
  if (result.outcome === 'success') {
    installUserScriptBundle(result.value)
    await reregisterAllPages({ reload: false })
    return
  }
  const error = result.outcome === 'failure' ? result.error : undefined
  const message = error ? 'userscript_injection_load_failed' : 'userscript_injection_load_interrupted'
  logError(message, error, 'BrowserUserScriptRuntime')
  if (!store.get(browserUserScriptInjectionSnapshotProvider)) installUserScriptBundle(emptyBundle)
}
