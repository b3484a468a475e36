import { pageHistory } from '../design/routes/page_history.ts'
import { appLifecycleProvider } from '../platform/app_lifecycle.ts'
import { startRecord } from '../platform/start_record.ts'
import { store } from '../platform/store.ts'
import { AppLogger } from './app_logger.ts'

const keptChanges = 30

/** What the person did with the window before an error, for reports. Where nobody takes any, nothing is kept. */
export function keepCircumstances(): void {
  if (!startRecord.receivers?.includes('faults')) return
  pageHistory.start()
  let history: readonly { readonly timestamp: string; readonly state: string }[] = []
  store.sub(appLifecycleProvider, () => {
    const change = { timestamp: new Date().toISOString(), state: store.get(appLifecycleProvider) }
    history = [...history, change].slice(-keptChanges)
  })
  AppLogger.setEnvironmentSnapshot(() => {
    const lifecycle = store.get(appLifecycleProvider)
    return {
      lifecycle,
      foreground: lifecycle === 'resumed' || lifecycle === 'inactive',
      lifecycle_history: history,
      page_history: pageHistory.entries,
      page_history_scope: 'navigator transitions; unnamed routes retain route type only',
    }
  })
}
