import { useAtomValue } from 'jotai'
import { CircleArrowDown, CircleCheck, X } from 'lucide-react'
import { useState } from 'react'
import type { DownloadRecord } from '../../../protocol/downloads.ts'
import { GlassTabbedPage } from '../../design/bars/GlassTabbedPage.tsx'
import { SearchablePageShell } from '../../design/bars/SearchablePageShell.tsx'
import { CircleIconButton } from '../../design/buttons/CircleIconButton.tsx'
import { useGlassModal } from '../../design/overlays/glass_modal_scope.ts'
import { dismissGlassModal, isGlassModalOpen } from '../../design/overlays/overlay_stack.ts'
import { showBrowserToast, showFailureToast } from '../../design/overlays/toasts.ts'
import { pushPage } from '../../design/routes/pages.ts'
import { GlassSurface } from '../../design/surface/GlassSurface.tsx'
import { currentTranslations, pair, useTexts } from '../../l10n/l10n.ts'
import { desktopPanels, openDesktopPanel } from '../chrome/desktop_panels.ts'
import { BrowserDownloadManagerPage, downloadTabItems, downloadTabs } from './BrowserDownloadManagerPage.tsx'
import {
  browserDownloadManagerProvider,
  searchDownloads,
  showDownloadKind,
  showDownloadTab,
} from './download_list.ts'
import { downloadFailureText } from './download_texts.ts'
import styles from './show_download_manager.module.css'
import { endOfDownloads, watchDownload } from './watch_downloads.ts'

const panelId = 'browser-desktop-download-manager'

desktopPanels.add(panelId, { render: () => <DownloadsPanelHost />, toggles: true })

/** One notice is enough for however many downloads, and none where their list is. */
let closeNotice = () => {}
let closeFailure = () => {}
let toldAtMs = Number.NEGATIVE_INFINITY
const enoughForMs = 3000

/** What is here already is somewhere. It says so, too, if nothing comes of it. */
export function tellDownloadStarted({ id, localPath }: Pick<DownloadRecord, 'id' | 'localPath'>): void {
  if (localPath) return void tellDownloaded(localPath)
  watchDownload(id)
  if (performance.now() - toldAtMs < enoughForMs) return
  toldAtMs = performance.now()
  closeNotice()
  closeNotice = showBrowserToast(CircleArrowDown, currentTranslations().browser.workspace.downloadStarted, {
    action: viewAction(),
  })
}

function tellDownloaded(path: string): void {
  const [folder = '', name = ''] = path.split(/[\\/]/).slice(-2)
  hideNotice()
  // Named: it may be read only after the question about another file has been answered with no.
  const message = pair(`“${name}”已保存到“${folder}”`, `“${name}” has been saved to “${folder}”`)
  closeNotice = showBrowserToast(CircleCheck, message, { action: viewAction() })
}

endOfDownloads.add((ended) => {
  const { completed = [], failed = [] } = Object.groupBy(ended, ({ state }) => state)
  if (completed.length > 0) tellCompleted(completed)
  if (failed.length > 0) tellFailures(failed)
})

function tellCompleted(completed: readonly DownloadRecord[]): void {
  hideNotice()
  if (isListOpen()) return
  const message =
    completed.length > 1
      ? pair(`${completed.length} 个文件已下载`, `${completed.length} files have been downloaded`)
      : pair(`“${completed[0]?.fileName}”已下载`, `“${completed[0]?.fileName}” has been downloaded`)
  closeNotice = showBrowserToast(CircleCheck, message, { action: viewAction() })
}

function tellFailures(failed: readonly DownloadRecord[]): void {
  hideNotice()
  const [{ fileName, error } = { fileName: '', error: undefined }] = failed
  const reason = downloadFailureText(error)
  const message =
    failed.length > 1
      ? pair(`${failed.length} 个文件下载失败`, `${failed.length} files could not be downloaded`)
      : pair(`“${fileName}”下载失败`, `“${fileName}” could not be downloaded`) +
        (reason ? pair('：', ': ') + reason : '')
  closeFailure = showFailureToast(message, { action: isListOpen() ? undefined : viewAction() })
}

const isListOpen = () => isPageOpen || isGlassModalOpen(panelId)

const viewAction = () => ({
  label: currentTranslations().browser.workspace.viewDownloads,
  onPressed: showDownloadManager,
})

function hideNotice(): void {
  closeNotice()
  toldAtMs = Number.NEGATIVE_INFINITY
}

/** A panel where there is room beside it, else a page over the workspace. The same command closes the panel. */
export function toggleDownloadManager(): void {
  hideNotice()
  // The list says it, too, and a download that is tried again there may have come by then.
  closeFailure()
  // An old search would hide the newest file.
  searchDownloads('')
  if (!openDesktopPanel(panelId)) void openPage()
}

let isPageOpen = false
let closePage = () => {}

/** For what is to be seen in the place of the list. */
export function closeDownloadManager(): void {
  closePage()
  dismissGlassModal(panelId)
}

async function openPage(): Promise<void> {
  if (isPageOpen) return
  isPageOpen = true
  await pushPage(({ close }) => {
    closePage = () => close()
    return <DownloadsPage onClose={closePage} />
  })
  isPageOpen = false
}

/** Whoever is told of a file finds it there, whatever was looked at the last time. */
function showDownloadManager(): void {
  showDownloadTab('all')
  showDownloadKind(undefined)
  if (isGlassModalOpen(panelId)) searchDownloads('')
  else toggleDownloadManager()
}

function useDownloadTabs() {
  const texts = useTexts().browser.downloadManager
  const { tab } = useAtomValue(browserDownloadManagerProvider)
  return {
    items: downloadTabItems(texts),
    selectedIndex: downloadTabs.indexOf(tab),
    select: (index: number) => showDownloadTab(downloadTabs[index] ?? 'all'),
  }
}

function DownloadsPanelHost() {
  const texts = useTexts().browser.downloadManager
  const modal = useGlassModal()
  const { items, selectedIndex, select } = useDownloadTabs()
  return (
    <GlassSurface
      colour="var(--list-background)"
      cornerRadius={28}
      className={styles.panel}
      role="dialog"
      aria-label={texts.title}
    >
      <header className={styles.head}>
        <CircleIconButton
          icon={X}
          size={40}
          tooltip={currentTranslations().app.close}
          background="transparent"
          data-testid="browser-download-manager-desktop-panel-close"
          onPressed={() => modal.close(undefined, 'user')}
        />
        <h1>{texts.title}</h1>
      </header>
      <div className={styles.content}>
        <GlassTabbedPage
          items={items}
          selectedIndex={selectedIndex}
          onItemSelected={select}
          itemsWidth={360}
          scrollable={false}
          data-testid="browser-download-manager-page"
        >
          <BrowserDownloadManagerPage embedded />
        </GlassTabbedPage>
      </div>
    </GlassSurface>
  )
}

function DownloadsPage({ onClose }: { readonly onClose: () => void }) {
  const texts = useTexts().browser.downloadManager
  const { items, selectedIndex, select } = useDownloadTabs()
  const [query, setQuery] = useState<string>()
  const search = (text: string | undefined) => {
    setQuery(text)
    searchDownloads(text ?? '')
  }
  return (
    <div style={{ display: 'contents' }} data-testid="browser-download-manager-page">
      <SearchablePageShell
        pageId="browser-download"
        // Beside two buttons there is no room for their icons.
        items={items.map(({ icon: _, ...item }) => item)}
        selectedIndex={selectedIndex}
        onSelected={select}
        close={{
          label: currentTranslations().app.back,
          key: 'browser-download-manager-close',
          onPressed: onClose,
        }}
        search={{
          text: query,
          onChanged: search,
          placeholder: texts.searchPlaceholder,
          identity: 'downloads',
        }}
      >
        <BrowserDownloadManagerPage embedded={false} />
      </SearchablePageShell>
    </div>
  )
}
