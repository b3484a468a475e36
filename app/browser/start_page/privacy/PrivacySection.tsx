import { useAtomValue } from 'jotai'
import { ShieldCheck } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTexts } from '../../../l10n/l10n.ts'
import { appResumedProvider } from '../../../platform/app_lifecycle.ts'
import { preferenceStore } from '../../../settings/preferences/preference_store.ts'
import { refreshPrivacyReportOnce } from '../../../settings/preferences/privacy_report.ts'
import { SectionCard, SectionTitle } from '../section_parts.tsx'
import styles from './PrivacySection.module.css'

/** How many trackers were blocked during the last day. */
export function PrivacySection() {
  const texts = useTexts().browser.bookmarkHome
  const isResumed = useAtomValue(appResumedProvider)
  const [blocked, setBlocked] = useState<number | 'loading' | undefined>('loading')
  useEffect(() => {
    if (!isResumed) return
    let isThere = true
    const summary = { isActive: () => isThere, show: setBlocked }
    const refresh = () => void refreshPrivacyReportOnce(summary)
    refresh()
    const endWatching = preferenceStore.watch('privacyReportHistory', refresh)
    return () => {
      isThere = false
      endWatching()
    }
  }, [isResumed])

  const text = () => {
    if (blocked === 'loading') return texts.privacyLoading
    if (blocked === undefined) return texts.privacyUnavailable
    return texts.privacyBlockedTrackers({ count: blocked, days: 1 })
  }
  return (
    <section aria-label={texts.privacyReport}>
      <SectionTitle icon={ShieldCheck} title={texts.privacyReport} />
      <SectionCard>
        <p className={styles.text} data-testid="browser-home-privacy-report">
          {text()}
        </p>
      </SectionCard>
    </section>
  )
}
