import { createRoot } from 'react-dom/client'
import { type ExtensionPageNews, extensionPageQuestion } from '../../../protocol/extension_page.ts'
import type { InstalledWebExtension } from '../../../protocol/extensions.ts'
import { askToLeaveOwnPage } from '../../browser/pages/prompts/leave_page_prompt.tsx'
import type { BrowserTabRuntime } from '../../browser/tabs/browser_tab.ts'
import { ownPageLoads } from '../../browser/tabs/own_page_loads.ts'
import { pageOf, shownUrl } from '../../browser/tabs/tab_state.ts'
import { activeTabIdProvider, closeTabs } from '../../browser/workspace/workspace.ts'
import { dispatchBack } from '../../design/overlays/back_dispatcher.ts'
import { store } from '../../platform/store.ts'
import { within } from '../../platform/time_limit.ts'
import { installedExtensionsProvider, onReloaded } from '../installed/installed_extensions.ts'
import { ExtensionFrame } from './ExtensionFrame.tsx'
import styles from './ExtensionTabPage.module.css'

interface TabFrame {
  readonly element: HTMLElement
  reload(): void
  holdsChanges(): Promise<string | undefined>
  mayLeave(url: string | undefined): Promise<boolean>
}

/** Nobody waits longer for a page that they want to leave. */
const patienceMs = 1500
const frames = new Map<string, TabFrame>()
ownPageLoads.add('extension', {
  reload: (tab) => frames.get(tab.id)?.reload(),
  stop() {},
  holdsChanges: async (tab) => frames.get(tab.id)?.holdsChanges(),
  mayLeave: async (tab, url) => frames.get(tab.id)?.mayLeave(url) ?? true,
})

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

/** Whoever opens a page of their own behind the tab in front wants to talk to it there. */
export function loadBehind(tab: BrowserTabRuntime): void {
  const { host } = URL.parse(shownUrl(tab.state)) ?? {}
  const extension = store.get(installedExtensionsProvider)?.find(({ id }) => id === host)
  if (pageOf(tab.state) === 'extension' && extension?.enabled && !frames.has(tab.id))
    openFrame(tab, extension)
}

function withoutFragment(url: string): string {
  return url.replace(/#.*/, '')
}

function openFrame(tab: BrowserTabRuntime, { id, name, version }: InstalledWebExtension): TabFrame {
  if (!waiting.isConnected) document.body.append(waiting)
  const origin = `chrome-extension://${id}`
  /** Where the frame is, or has been sent. */
  let place = shownUrl(tab.state)
  const element = document.createElement('div')
  element.className = styles.page as string
  waiting.append(element)
  const root = createRoot(element)
  let loads = 0
  const load = () => {
    question = undefined
    tellLoading(true)
    root.render(
      <ExtensionFrame
        key={loads++}
        extensionId={id}
        file={place.slice(origin.length)}
        title={name}
        tabId={tab.id}
        onNews={hear}
        onLoaded={() => tellLoading(false)}
      />,
    )
  }
  const tellLoading = (isLoading: boolean) => {
    if (pageOf(tab.state) === 'extension') tab.update({ isLoading, progress: isLoading ? 0 : 100 })
  }
  /** None before the page has said anything: pictures and data never do. */
  let question: PromiseWithResolvers<boolean> | undefined
  const holdsChanges = async () => {
    element.querySelector('iframe')?.contentWindow?.postMessage({ [extensionPageQuestion]: true }, origin)
    return (await question?.promise) ? name : undefined
  }
  const askToLeave = async () => {
    const isHeld = await within(patienceMs, holdsChanges()).catch(() => undefined)
    return isHeld === undefined || (store.get(activeTabIdProvider) === tab.id && askToLeaveOwnPage())
  }
  /** Whoever wants to leave in two ways at once is asked once. */
  let leaving: Promise<boolean> | undefined
  const mayLeave = async (url: string | undefined) => {
    if (url !== undefined && isWithinPage(url)) return true
    leaving ??= askToLeave().finally(() => {
      leaving = undefined
    })
    return leaving
  }
  const isWithinPage = (url: string) => withoutFragment(url) === withoutFragment(place)

  const hear = (news: ExtensionPageNews) => {
    if ('title' in news) tab.navigation.nameOwnPage(news.title || name)
    else if ('at' in news) {
      question ??= Promise.withResolvers()
      arriveAt(news.at, news.isNewStep)
      tellLoading(news.isLoading)
    } else if ('isLoaded' in news) tellLoading(false)
    else if ('holdsChanges' in news) {
      question?.resolve(news.holdsChanges)
      question = Promise.withResolvers()
    } else if ('step' in news) {
      if (news.step === 'back') dispatchBack('step')
      else tab.navigation.go(1)
    } else if ('steps' in news) goBy(news.steps)
    else if ('leaveFor' in news) tab.navigation.load({ url: news.leaveFor })
    else if ('close' in news && !news.byKey) void closeTabs([tab.id])
  }
  const goBy = (steps: number) => {
    const { navigation, state } = tab
    if (steps === 1 || steps === -1) navigation.go(steps)
    else navigation.goToEntry((state.history.currentIndex ?? 0) + steps)
  }
  const arriveAt = (url: string, isNewStep: boolean) => {
    const isKnown = url === place || (!isNewStep && url === `${place}#`)
    if (isKnown || !url.startsWith(`${origin}/`)) return
    place = url
    tab.navigation.moveOwnPage(url, { isNewStep })
  }
  const sendTo = (url: string) => {
    const isWithin = isWithinPage(url)
    place = url
    // Whoever hears of it comes back here.
    if (!isWithin) tellLoading(true)
    // Without any fragment the page would load anew, and lose what the person has typed there.
    const aim = isWithin && !url.includes('#') ? `${url}#` : url
    element.querySelector('iframe')?.contentWindow?.location.replace(aim)
  }

  const isRunning = () =>
    store.get(installedExtensionsProvider)?.some((each) => {
      return each.id === id && each.enabled && each.version === version
    })
  const follow = () => {
    const wanted = shownUrl(tab.state)
    if (!wanted.startsWith(`${origin}/`) || !isRunning()) end()
    else if (wanted !== place) sendTo(wanted)
  }
  const stops = [
    store.sub(tab.stateProvider, follow),
    store.sub(installedExtensionsProvider, follow),
    onReloaded(id, load),
  ]
  const end = () => {
    tellLoading(false)
    for (const stop of stops) stop()
    if (frames.get(tab.id) === frame) frames.delete(tab.id)
    element.remove()
    // Not while the screen that has shown it is being drawn.
    setTimeout(() => root.unmount())
  }
  tab.lifetime.addEventListener('abort', end)
  const frame = { element, reload: load, holdsChanges, mayLeave }
  frames.set(tab.id, frame)
  load()
  return frame
}
