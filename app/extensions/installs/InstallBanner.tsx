import { useAtomValue } from 'jotai'
import { pageAreaProvider, windowSizeProvider } from '../../browser/chrome/page_area.ts'
import { FadeVisibility } from '../../design/motion/components/FadeVisibility.tsx'
import { KeyedAnimatedList } from '../../design/motion/components/KeyedAnimatedList.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import { isAskingAboutExtensionProvider } from './confirm_install.tsx'
import styles from './InstallBanner.module.css'
import { InstallCard } from './InstallCard.tsx'
import { extensionInstallsProvider, isUnderWay } from './installs.ts'

const shownAtOnce = 2
const wideFrom = 840

/** What is being installed because a page in a tab has asked. It makes way while the person is asked about it. */
export function InstallBanner() {
  const texts = useTexts().browser.extensions
  const installs = [...useAtomValue(extensionInstallsProvider).values()]
  const fromTabs = installs.filter(({ request }) => request.tabId !== undefined)
  const isAsking = useAtomValue(isAskingAboutExtensionProvider)
  const { width, height } = useAtomValue(windowSizeProvider)
  const page = useAtomValue(pageAreaProvider)
  const more = fromTabs.slice(shownAtOnce).filter(isUnderWay).length
  const bottom = width >= wideFrom ? 24 : Math.max(height - page.top - page.height + 24, 112)
  return (
    <FadeVisibility visible={!isAsking && fromTabs.length > 0} className={styles.banner} style={{ bottom }}>
      <div className={styles.cards} data-testid="browser-extension-installs">
        <KeyedAnimatedList
          items={fromTabs.slice(0, shownAtOnce)}
          keyOf={({ request }) => request.extensionId}
          emptyHeight={0}
        >
          {(install) => <InstallCard install={install} />}
        </KeyedAnimatedList>
        {more > 0 && <p className={styles.more}>{texts.additionalInstalls({ count: more })}</p>}
      </div>
    </FadeVisibility>
  )
}
