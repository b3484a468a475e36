import { useAtomValue } from 'jotai'
import { ArrowLeft, ArrowRight } from 'lucide-react'
import { CircleIconButton } from '../../design/buttons/CircleIconButton.tsx'
import { pair } from '../../l10n/l10n.ts'
import { AddressCapsule } from '../chrome/AddressCapsule.tsx'
import { MainMenuButton } from '../chrome/menus/MainMenuButton.tsx'
import { PageMenuButton } from '../chrome/menus/PageMenuButton.tsx'
import { BottomAddressBar } from '../omnibox/omnibox.ts'
import { browserTabProvider, findTab } from '../tabs/open_tabs.ts'
import { canGoBackInTab, goBackInTab } from '../workspace/workspace.ts'
import styles from './PlainControls.module.css'

/** What stands in the phone's bar: buttons and the address of the tab in front. */
export function PageControls({ tabId }: { readonly tabId: string }) {
  const state = useAtomValue(browserTabProvider(tabId))
  const navigation = findTab(tabId)?.navigation
  return (
    <div className={styles.controls}>
      <CircleIconButton
        icon={ArrowLeft}
        tooltip={pair('后退', 'Back')}
        data-testid="back"
        onPressed={canGoBackInTab(tabId) ? () => void goBackInTab(tabId) : undefined}
      />
      <CircleIconButton
        icon={ArrowRight}
        tooltip={pair('前进', 'Forward')}
        data-testid="forward"
        onPressed={navigation?.canGo(1) ? () => navigation.go(1) : undefined}
      />
      <AddressCapsule tabId={tabId}>
        <BottomAddressBar leading={<PageMenuButton />} />
      </AddressCapsule>
      <MainMenuButton />
      {state.isLoading && <progress className={styles.progress} max={100} value={state.progress} />}
    </div>
  )
}
