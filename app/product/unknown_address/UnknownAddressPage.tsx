import { useAtomValue } from 'jotai'
import { CircleAlert, House } from 'lucide-react'
import { submitAddress } from '../../browser/omnibox/omnibox.ts'
import { homeUrl } from '../../browser/tabs/internal_pages.ts'
import { browserTabProvider, findTab } from '../../browser/tabs/open_tabs.ts'
import { shownUrl } from '../../browser/tabs/tab_state.ts'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { Phrase } from '../../design/pieces/Phrase.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import styles from './UnknownAddressPage.module.css'

function goHome(tabId: string): void {
  const tab = findTab(tabId)
  if (tab) void submitAddress(tab, homeUrl)
}

/** Stands where an address of ours leads nowhere. */
export function UnknownAddressPage({ tabId }: { readonly tabId: string }) {
  const texts = useTexts().internalPages
  const url = shownUrl(useAtomValue(browserTabProvider(tabId))).trim()
  return (
    <div className={styles.page} data-testid="unknown-internal-page">
      <CircleAlert aria-hidden size={44} />
      <h1>{texts.unavailableTitle}</h1>
      <p>
        <Phrase>{texts.unavailableDescription}</Phrase>
      </p>
      {url !== '' && <code>{url}</code>}
      <GlassActionButton
        icon={House}
        label={texts.backToStartPage}
        data-testid="unknown-internal-page-go-home"
        onPressed={() => void goHome(tabId)}
      />
    </div>
  )
}
