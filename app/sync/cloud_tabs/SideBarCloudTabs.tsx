import { useAtomValue } from 'jotai'
import { MonitorSmartphone } from 'lucide-react'
import { useState } from 'react'
import { SideBarEntry } from '../../browser/chrome/side_bar/SideBarEntry.tsx'
import { siteTitle } from '../../browser/history/site_text.ts'
import { SliverReveal } from '../../design/motion/components/SliverReveal.tsx'
import { Spinner } from '../../design/pieces/Spinner.tsx'
import { describeErrorForUser } from '../../l10n/error_messages.ts'
import { useTexts } from '../../l10n/l10n.ts'
import { CloudTabIcon } from './CloudTabIcon.tsx'
import { type CloudDevice, cloudTabsProvider, openCloudTab } from './cloud_tabs.ts'
import styles from './SideBarCloudTabs.module.css'

/** The other devices below the windows of this one, each with its tabs. */
export function SideBarCloudTabs() {
  const texts = useTexts().browser.bookmarkHome
  const { phase, value = [], error } = useAtomValue(cloudTabsProvider)
  if (phase === 'loaded' && value.length === 0) return undefined
  return (
    <section aria-label={texts.deviceTabs} data-testid="sidebar-cloud-tabs">
      <h2 className={styles.title}>{texts.deviceTabs}</h2>
      {phase === 'loading' && <Spinner />}
      {phase === 'failed' && (
        <p className={styles.failure}>{texts.deviceTabsLoadFailed({ error: describeErrorForUser(error) })}</p>
      )}
      {value.map((device) => (
        <SidebarTabCard key={device.id} device={device} />
      ))}
    </section>
  )
}

function SidebarTabCard({ device: { id, name, tabs } }: { readonly device: CloudDevice }) {
  const [isExpanded, setExpanded] = useState(false)
  return (
    <>
      <SideBarEntry
        icon={<MonitorSmartphone aria-hidden size={20} />}
        isExpanded={isExpanded}
        data-testid={`sidebar-cloud-device-${id}`}
        onClick={() => setExpanded(!isExpanded)}
      >
        {name}
      </SideBarEntry>
      <SliverReveal isOpen={isExpanded} durationMs={220}>
        {tabs.map((tab) => (
          <SideBarEntry
            key={tab.tabId}
            className={styles.tab}
            icon={<CloudTabIcon tab={tab} size={16} />}
            data-testid={`sidebar-cloud-tab-${id}-${tab.tabId}`}
            onClick={() => void openCloudTab(tab)}
          >
            {tab.title?.trim() ? tab.title : siteTitle('', tab.url)}
          </SideBarEntry>
        ))}
      </SliverReveal>
    </>
  )
}
