import { type Atom, atom, useAtomValue } from 'jotai'
import { SettingsRow } from '../../design/lists/SettingsRow.tsx'
import { SettingsSection } from '../../design/lists/SettingsSection.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import {
  readTabTrackingProtectionReport,
  type TrackingProtectionReport,
} from '../tabs/tab_tracking_report.ts'
import styles from './site_information.module.css'

/** None for a tab without a live page. */
export function privacyReportProvider(tabId: string): Atom<TrackingProtectionReport | undefined> {
  return atom((get) => readTabTrackingProtectionReport(get, tabId))
}

/** Which trackers the page in front has tried to reach. */
export function PrivacyReport({ provider }: { readonly provider: ReturnType<typeof privacyReportProvider> }) {
  const report = useAtomValue(provider)
  const texts = useTexts().browser.pageMenu.popup
  return (
    <div className={styles.sheet} data-testid="browser-page-privacy-report-sheet">
      {report ? (
        <>
          <p className={styles.status}>{report.enabled ? texts.trackingEnabled : texts.trackingDisabled}</p>
          <p className={styles.note}>
            {texts.trackingSummary({ total: report.totalBlocked, shown: report.blockedEventCount })}
          </p>
          {report.blockedEventCount > 0 ? (
            <SettingsSection header={texts.privacyReport}>
              {[...report.blockedByHost].map(([host, count]) => (
                <SettingsRow key={host} title={host} subtitle={texts.blockedEvents({ count })} />
              ))}
            </SettingsSection>
          ) : (
            <p className={styles.message}>{texts.noTrackers}</p>
          )}
        </>
      ) : (
        <p className={styles.message}>{texts.trackingUnavailable}</p>
      )}
    </div>
  )
}
