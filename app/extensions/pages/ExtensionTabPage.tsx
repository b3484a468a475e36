import { useAtomValue } from 'jotai'
import { ListMessage } from '../../browser/saved_page/list_states.tsx'
import { browserTabProvider, findTab } from '../../browser/tabs/open_tabs.ts'
import { shownUrl } from '../../browser/tabs/tab_state.ts'
import { closeTabs } from '../../browser/workspace/workspace.ts'
import { useTexts } from '../../l10n/l10n.ts'
import { installedExtensionsProvider } from '../installed/installed_extensions.ts'
import { ExtensionIcon } from '../look/ExtensionIcon.tsx'
import { ExtensionFrame } from './ExtensionFrame.tsx'
import styles from './ExtensionTabPage.module.css'

interface ExtensionTabPageProps {
  readonly tabId: string
  readonly isOnCard?: boolean
}

/** A page of an extension that fills a tab, such as its settings. */
export function ExtensionTabPage({ tabId, isOnCard = false }: ExtensionTabPageProps) {
  const texts = useTexts().browser.extensions
  const url = URL.parse(shownUrl(useAtomValue(browserTabProvider(tabId))))
  const installed = useAtomValue(installedExtensionsProvider)
  const extension = installed?.find(({ id, enabled }) => enabled && id === url?.host)
  if (!installed || !url) return null
  if (!extension) return <ListMessage text={texts.noResults} />
  // It is one page, however often it is seen.
  if (isOnCard)
    return (
      <div className={styles.card}>
        <ExtensionIcon {...extension} size={56} framed />
      </div>
    )
  return (
    <ExtensionFrame
      key={url.href}
      extensionId={extension.id}
      file={url.pathname + url.search + url.hash}
      title={extension.name}
      tabId={tabId}
      className={styles.page}
      onNews={(news) => {
        if ('title' in news) findTab(tabId)?.navigation.nameOwnPage(news.title || extension.name)
        else if ('close' in news && !news.byKey) void closeTabs([tabId])
      }}
    />
  )
}
