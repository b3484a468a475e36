import { useAtomValue } from 'jotai'
import { useSyncExternalStore } from 'react'
import { useTexts } from '../../../l10n/l10n.ts'
import { DiagnosticPanelFrame } from '../../../telemetry/performance/DiagnosticPanelFrame.tsx'
import styles from './LifecycleConsole.module.css'
import {
  lifecycleConsoleProvider,
  lifecycleJournal,
  type PageEvent,
  type PageEventRecord,
} from './lifecycle_journal.ts'

const shownCount = 8
const timeOfDay = {
  hour: '2-digit',
  minute: '2-digit',
  second: '2-digit',
  fractionalSecondDigits: 3,
} as const

const kinds: Readonly<Partial<Record<PageEvent, string>>> = {
  created: styles.gain,
  retained: styles.gain,
  released: styles.loss,
  disposed: styles.loss,
  evicted: styles.loss,
  terminated: styles.loss,
  execution: styles.change,
}

/** Lies over every screen while somebody watches what becomes of live pages. */
export function LifecycleConsole() {
  return useAtomValue(lifecycleConsoleProvider) ? <OpenConsole /> : undefined
}

function OpenConsole() {
  const { title, empty } = useTexts().settings.advanced.webViewLifecycleMonitor
  const records = useSyncExternalStore(lifecycleJournal.subscribe, () => lifecycleJournal.records)
  return (
    <DiagnosticPanelFrame corner="bottom" className={styles.console} aria-label={title}>
      <h2>{title}</h2>
      <div className={styles.entries} data-testid="webview-lifecycle-hud">
        {records.length === 0 && empty}
        {records
          .slice(-shownCount)
          .reverse()
          .map((record) => (
            <Entry key={records.indexOf(record)} record={record} />
          ))}
      </div>
    </DiagnosticPanelFrame>
  )
}

function Entry({ record: { at, action, message } }: { readonly record: PageEventRecord }) {
  const [event, page, ...reason] = message.split('\n')
  const time = at.toLocaleTimeString('en-GB', timeOfDay)
  return (
    <div className={`${styles.entry} ${kinds[action] ?? styles.notice}`}>
      <div>
        {time} {event}
      </div>
      <div className={styles.page}>{page}</div>
      <div className={styles.reason}>{reason.join('\n')}</div>
    </div>
  )
}
