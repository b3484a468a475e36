import { useAtomValue } from 'jotai'
import { ChevronRight, Cloud } from 'lucide-react'
import type { CloudTabRecord } from '../../../protocol/sync.ts'
import { SectionCard, SectionTitle } from '../../browser/start_page/section_parts.tsx'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { PressableBox } from '../../design/press/PressableBox.tsx'
import { pushFramedPage } from '../../design/routes/framed_page.ts'
import { useTexts } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { desktopLayoutProvider } from '../../webview/user_agent/user_agent.ts'
import { CloudTabRow } from './CloudTabRow.tsx'
import { CloudTabsPage } from './CloudTabsPage.tsx'
import { previewLength, previewOf } from './cloud_tab_lists.ts'
import { cloudTabsProvider, openCloudTab, otherDeviceTabsProvider } from './cloud_tabs.ts'
import styles from './StartPageCloudTabs.module.css'

/** A few of the pages that are open elsewhere; nothing while there are none. */
export function StartPageCloudTabs() {
  const texts = useTexts().browser.bookmarkHome
  const { phase, value = [], isReloading } = useAtomValue(cloudTabsProvider)
  const total = value.reduce((sum, { tabs }) => sum + tabs.length, 0)
  if (total === 0 && phase !== 'failed') return undefined
  return (
    <section aria-label={texts.deviceTabs} data-testid="start-page-cloud-tabs">
      <SectionTitle icon={Cloud} title={texts.deviceTabs} />
      <SectionCard>
        {total === 0 ? (
          <div className={styles.failure}>
            <p>{texts.deviceTabsUnavailable}</p>
            <GlassActionButton
              label={texts.retryDeviceTabs}
              data-testid="cloud-tabs-retry"
              onPressed={isReloading ? undefined : () => store.set(otherDeviceTabsProvider)}
            />
          </div>
        ) : (
          <div className={styles.rows}>
            {previewOf(value).map(({ device, tab }) => (
              <CloudTabRow
                key={`${device.id} ${tab.tabId}`}
                tab={tab}
                deviceId={device.id}
                detail={texts.tabFromDevice({ deviceName: device.name })}
                onOpen={() => void openCloudTab(tab)}
              />
            ))}
            {total > previewLength && (
              <PressableBox className={styles.all} data-testid="cloud-tabs-show-all" onTap={showAll}>
                {texts.showAllDeviceTabs({ count: total })}
                <ChevronRight aria-hidden size={16} />
              </PressableBox>
            )}
          </div>
        )}
      </SectionCard>
    </section>
  )
}

async function showAll(): Promise<void> {
  const chosen = await pushFramedPage<CloudTabRecord>(({ close }) => <CloudTabsPage onClose={close} />, {
    id: 'cloud-tabs',
    hasRoom: () => store.get(desktopLayoutProvider),
  })
  if (chosen) await openCloudTab(chosen)
}
