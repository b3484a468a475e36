import { useAtomValue } from 'jotai'
import { useLayoutEffect, useRef } from 'react'
import type { InstalledWebExtension } from '../../../protocol/extensions.ts'
import { browserTabProvider, findTab } from '../../browser/tabs/open_tabs.ts'
import { shownUrl } from '../../browser/tabs/tab_state.ts'
import { installedExtensionsProvider } from '../installed/installed_extensions.ts'
import { ExtensionIcon } from '../look/ExtensionIcon.tsx'
import styles from './ExtensionTabPage.module.css'
import { MissingExtension } from './MissingExtension.tsx'
import { showTabFrame } from './tab_frames.tsx'

interface ExtensionTabPageProps {
  readonly tabId: string
  readonly isOnCard?: boolean
}

/** A page of an extension that fills a tab, such as its settings. */
export function ExtensionTabPage({ tabId, isOnCard = false }: ExtensionTabPageProps) {
  const url = URL.parse(shownUrl(useAtomValue(browserTabProvider(tabId))))
  const installed = useAtomValue(installedExtensionsProvider)
  const extension = installed?.find(({ id }) => id === url?.host)
  if (!installed || !url) return null
  if (!extension?.enabled) return <MissingExtension extension={extension} />
  // It is one page, however often it is seen.
  if (isOnCard)
    return (
      <div className={styles.card}>
        <ExtensionIcon {...extension} size={56} framed />
      </div>
    )
  return <Place key={`${extension.id} ${extension.version}`} tabId={tabId} extension={extension} />
}

function Place({ tabId, extension }: { readonly tabId: string; readonly extension: InstalledWebExtension }) {
  const place = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another version has a place of its own
  useLayoutEffect(() => {
    const tab = findTab(tabId)
    return tab && showTabFrame(tab, extension, place.current as HTMLElement)
  }, [tabId])
  return <div ref={place} className={styles.page} />
}
