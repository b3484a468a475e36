import { useAtomValue } from 'jotai'
import { ArrowLeft, ArrowRight } from 'lucide-react'
import { CircleIconButton } from '../../../design/buttons/CircleIconButton.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import { browserTabProvider, findTab } from '../../tabs/open_tabs.ts'
import { HistoryMenu } from './HistoryMenu.tsx'
import styles from './NavigationButtons.module.css'
import { useBackButton } from './use_back_button.ts'

/** Back, and forward once there is something ahead. */
export function NavigationButtons({ tabId }: { readonly tabId: string }) {
  const texts = useTexts().browser.navigationControls
  useAtomValue(browserTabProvider(tabId))
  const navigation = findTab(tabId)?.navigation
  const goBack = useBackButton(tabId)
  return (
    <div className={styles.pill}>
      <HistoryMenu tabId={tabId} direction={-1}>
        <CircleIconButton
          icon={ArrowLeft}
          background="transparent"
          tooltip={texts.back}
          data-testid="browser-navigation-back"
          onPressed={goBack}
        />
      </HistoryMenu>
      {navigation?.canGo(1) && (
        <HistoryMenu tabId={tabId} direction={1}>
          <CircleIconButton
            icon={ArrowRight}
            background="transparent"
            tooltip={texts.forward}
            data-testid="browser-navigation-forward"
            onPressed={() => navigation.go(1)}
          />
        </HistoryMenu>
      )}
    </div>
  )
}
