import { createRoot } from 'react-dom/client'
import type { ExtensionPageNews } from '../../../protocol/extension_page.ts'
import type { InstalledWebExtension } from '../../../protocol/extensions.ts'
import type { BrowserTabRuntime } from '../../browser/tabs/browser_tab.ts'
import { ownPageLoads } from '../../browser/tabs/own_page_loads.ts'
import { shownUrl } from '../../browser/tabs/tab_state.ts'
import { closeTabs } from '../../browser/workspace/workspace.ts'
import { dispatchBack } from '../../design/overlays/back_dispatcher.ts'
import { store } from '../../platform/store.ts'
import { installedExtensionsProvider } from '../installed/installed_extensions.ts'
import { ExtensionFrame } from './ExtensionFrame.tsx'
import styles from './ExtensionTabPage.module.css'

interface TabFrame {
  readonly element: HTMLElement
  reload(): void
}

const frames = new Map<string, TabFrame>()
ownPageLoads.add('extension', { reload: (tab) => frames.get(tab.id)?.reload(), stop() {} })

/** A frame that leaves the document loads anew, and what the person has entered is lost: here it waits for its tab. */
const waiting = document.createElement('div')
waiting.className = styles.waiting as string
waiting.inert = true

/** Puts the tab's page into its place, as it was left. Answers what takes it away again. */
export function showTabFrame(
  tab: BrowserTabRuntime,
  extension: InstalledWebExtension,
  place: HTMLElement,
): () => void {
  const { element } = frames.get(tab.id) ?? openFrame(tab, extension)
  place.moveBefore(element, null)
  return () => {
    if (element.isConnected) waiting.moveBefore(element, null)
  }
}

function openFrame(tab: BrowserTabRuntime, { id, name, version }: InstalledWebExtension): TabFrame {
  if (!waiting.isConnected) document.body.append(waiting)
  const home = `chrome-extension://${id}/`
  /** Where the frame is, or has been sent. */
  let url = shownUrl(tab.state)
  const element = document.createElement('div')
  element.className = styles.page as string
  waiting.append(element)
  const root = createRoot(element)
  let loads = 0
  const load = () =>
    root.render(
      <ExtensionFrame
        key={loads++}
        extensionId={id}
        file={url.slice(home.length - 1)}
        title={name}
        tabId={tab.id}
        onNews={hear}
      />,
    )

  const hear = (news: ExtensionPageNews) => {
    if ('title' in news) tab.navigation.nameOwnPage(news.title || name)
    else if ('at' in news) arriveAt(news.at, news.isNewStep)
    else if ('step' in news && news.step === 'back') dispatchBack('step')
    else if ('step' in news) tab.navigation.go(1)
    else if ('close' in news && !news.byKey) void closeTabs([tab.id])
  }
  const arriveAt = (address: string, isNewStep: boolean) => {
    if (address === url || !address.startsWith(home)) return
    url = address
    if (isNewStep) tab.navigation.showOwnPage(address)
    else tab.navigation.moveOwnPage(address)
  }

  const isRunning = () =>
    store.get(installedExtensionsProvider)?.some((each) => {
      return each.id === id && each.enabled && each.version === version
    })
  const follow = () => {
    const wanted = shownUrl(tab.state)
    if (!wanted.startsWith(home) || !isRunning()) return end()
    if (wanted === url) return
    url = wanted
    // The page may ask whether the person wants to leave it. Steps of its own would be steps of our whole window.
    element.querySelector('iframe')?.contentWindow?.location.replace(url)
  }
  const stops = [store.sub(tab.stateProvider, follow), store.sub(installedExtensionsProvider, follow)]
  const end = () => {
    for (const stop of stops) stop()
    if (frames.get(tab.id) === frame) frames.delete(tab.id)
    element.remove()
    // Not while the screen that has shown it is being drawn.
    setTimeout(() => root.unmount())
  }
  tab.lifetime.addEventListener('abort', end)
  const frame = { element, reload: load }
  frames.set(tab.id, frame)
  load()
  return frame
}
