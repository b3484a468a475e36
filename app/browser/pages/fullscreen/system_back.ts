import { atom, type Getter } from 'jotai'
import { ArrowLeft } from 'lucide-react'
import { type BackCause, onBackBelowOverlays } from '../../../design/overlays/back_dispatcher.ts'
import { showBrowserToast } from '../../../design/overlays/toasts.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { appLifecycleProvider } from '../../../platform/app_lifecycle.ts'
import { FeatureDoor } from '../../../platform/feature_door.ts'
import { store } from '../../../platform/store.ts'
import { findTab } from '../../tabs/open_tabs.ts'
import { activeTabIdProvider, goBackInTab } from '../../workspace/workspace.ts'
import { isPageFullscreen, leavePageFullscreen } from './page_fullscreen.ts'

/** What a press of Back ends on the workspace screen, in this order. Overlays come before all of it. */
const order = [
  'pageFullscreen',
  'immersiveMode',
  'pageAdaptation',
  /** While the screen is between two states, a press does nothing. */
  'busyScreen',
  'addressEditing',
  'pageFind',
  'overview',
  'pageQuestion',
  'pageLoad',
  'reader',
  'pdfSidebar',
  'tabHistory',
] as const
type BackStep = (typeof order)[number]
/** Answers whether it took the press. */
type BackHandler = (cause: BackCause) => boolean

const handlers = new Map<BackStep, BackHandler>()

/** The part of the screen that shows something takes the presses that end it. */
export function onSystemBack(step: BackStep, handler: BackHandler): () => void {
  handlers.set(step, handler)
  return () => {
    if (handlers.get(step) === handler) handlers.delete(step)
  }
}

const pageCovers = ['pageFind', 'reader'] as const
/** What lies over the page in front. The buttons for Back end it too before they leave the page. */
export const openPageCovers = new FeatureDoor<(typeof pageCovers)[number], (get: Getter) => boolean>(
  pageCovers,
)
export const isPageCoveredProvider = atom((get) => openPageCovers.entries().some(([, isOpen]) => isOpen(get)))

/** Answers whether there was one. */
export function endPageCover(): boolean {
  return pageCovers.some((step) => handlers.get(step)?.('back'))
}

/** For the workspace screen, for as long as it is there. */
export function followSystemBack(): () => void {
  return onBackBelowOverlays((cause) => {
    const isRepeated = Date.now() < exitsUntilMs
    exitsUntilMs = 0
    if (order.some((step) => handlers.get(step)?.(cause))) return true
    if (cause !== 'back') return false
    leaveBrowser(isRepeated)
    return true
  })
}

const exitWindowMs = 2000
/** Until then, another press leaves the browser. */
let exitsUntilMs = 0
store.sub(appLifecycleProvider, () => {
  if (store.get(appLifecycleProvider) !== 'resumed') exitsUntilMs = 0
})

function leaveBrowser(isRepeated: boolean): void {
  if (isRepeated) {
    close()
    return
  }
  exitsUntilMs = Date.now() + exitWindowMs
  showBrowserToast(ArrowLeft, currentTranslations().browser.workspace.pressBackAgainToExit, {
    testId: 'browser-exit-confirmation-toast',
  })
}

onSystemBack('pageFullscreen', () => {
  const isTaken = isPageFullscreen()
  void leavePageFullscreen()
  return isTaken
})

onSystemBack('tabHistory', (cause) => {
  const tab = findTab(store.get(activeTabIdProvider) ?? '')
  const canGoBack =
    tab && (tab.navigation.catchingUp || tab.navigation.canGo(-1) || tab.state.openerTabId !== undefined)
  if (cause === 'escape' || !canGoBack) return false
  void goBackInTab(tab.id)
  return true
})
