import './page_window.ts'
import { savePreference } from '../app/settings/preferences/preference_store.ts'
import { loadPrivacyReportHistory } from '../app/settings/preferences/privacy_report.ts'
import { blockedInLastDay } from '../app/settings/preferences/privacy_report_history.ts'

/** The window of `page_window.ts`, and what a person can switch and see of its protection. */
const testProtection = {
  switchTrackerProtection: (isOn: boolean) => savePreference('webviewTrackingProtectionEnabled', isOn),
  /** Waits until something was written down. */
  async blockedToday(): Promise<number> {
    for (;;) {
      const history = await loadPrivacyReportHistory()
      if (history?.blocks.size) return blockedInLastDay(history)
      await new Promise((resolve) => setTimeout(resolve, 20))
    }
  },
}
export type TestProtection = typeof testProtection
Object.assign(globalThis, { testProtection })
