import { createRoot } from 'react-dom/client'
import type { InstalledWebExtension } from '../../../protocol/extensions.ts'
import type { BrowserTabRuntime } from '../../browser/tabs/browser_tab.ts'
import { ownPageLoads } from '../../browser/tabs/own_page_loads.ts'
import { shownUrl } from '../../browser/tabs/tab_state.ts'
import { closeTabs } from '../../browser/workspace/workspace.ts'
import { store } from '../../platform/store.ts'
import { installedExtensionsProvider } from '../installed/installed_extensions.ts'
import { ExtensionFrame } from './ExtensionFrame.tsx'
import styles from './ExtensionTabPage.module.css'

interface TabFrame {
  readonly url: string
  readonly element: HTMLElement
  reload(): void
  end(): void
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
  let frame = frames.get(tab.id)
  if (frame?.url !== shownUrl(tab.state)) {
    frame?.end()
    frame = openFrame(tab, extension)
    frames.set(tab.id, frame)
  }
  const { element } = frame
  place.moveBefore(element, null)
  return () => {
    if (element.isConnected) waiting.moveBefore(element, null)
  }
}

function openFrame(tab: BrowserTabRuntime, { id, name, version }: InstalledWebExtension): TabFrame {
  if (!waiting.isConnected) document.body.append(waiting)
  const url = shownUrl(tab.state)
  const { pathname, search, hash } = new URL(url)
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
        file={pathname + search + hash}
        title={name}
        tabId={tab.id}
        onNews={(news) => {
          if ('title' in news) tab.navigation.nameOwnPage(news.title || name)
          else if ('close' in news && !news.byKey) void closeTabs([tab.id])
        }}
      />,
    )
  load()

  const isWanted = () =>
    shownUrl(tab.state) === url &&
    store.get(installedExtensionsProvider)?.some((each) => {
      return each.id === id && each.enabled && each.version === version
    })
  const endUnwanted = () => {
    if (!isWanted()) end()
  }
  const stops = [
    store.sub(tab.stateProvider, endUnwanted),
    store.sub(installedExtensionsProvider, endUnwanted),
  ]
  const end = () => {
    for (const stop of stops) stop()
    if (frames.get(tab.id)?.element === element) frames.delete(tab.id)
    element.remove()
    // Not while the screen that has shown it is being drawn.
    setTimeout(() => root.unmount())
  }
  tab.lifetime.addEventListener('abort', end)
  return { url, element, reload: load, end }
}
