import { atom } from 'jotai'
import type { Rect } from '../../design/controls/chip_rects.ts'
import { softKeyboardHeightProvider } from '../../design/overlays/soft_keyboard.ts'
import { store } from '../../platform/store.ts'
import { desktopLayoutProvider } from '../../webview/user_agent/user_agent.ts'
import { isPageFullscreen } from '../pages/fullscreen/page_fullscreen.ts'
import { tabGesturePolicyProvider } from '../reader/presentation/presentation.ts'
import { calmReasons } from '../scene/scene_overlays.ts'
import { isHomeContent } from '../tabs/tab_state.ts'
import { activeTabProvider } from '../workspace/workspace.ts'
import { bottomBar } from './bottom_bar_controller.ts'
import { immersiveModeProvider } from './immersive/immersive_mode.ts'

const windowSize = atom({ width: globalThis.innerWidth ?? 0, height: globalThis.innerHeight ?? 0 })
export const windowSizeProvider = atom((get) => get(windowSize))
globalThis.addEventListener?.('resize', () => {
  store.set(windowSize, { width: innerWidth, height: innerHeight })
})

const unframed = globalThis.matchMedia?.('(display-mode: unframed)')
const fullscreen = globalThis.matchMedia?.('(display-mode: fullscreen)')
const isFullscreen = atom(fullscreen?.matches ?? false)
/** As the window was before it filled the screen. */
const isUnframed = atom(unframed?.matches ?? false)
/** By F11: not for a film, which covers the bars by itself, nor for the mode that has none. */
const isFilledByPerson = atom(false)
function followFrame(): void {
  if (fullscreen.matches !== store.get(isFullscreen)) followPerson()
  store.set(isFullscreen, fullscreen.matches)
  if (!fullscreen.matches) store.set(isUnframed, unframed.matches)
}
function followPerson(): void {
  const isByItself = isPageFullscreen() || store.get(immersiveModeProvider)
  store.set(isFilledByPerson, fullscreen.matches && !isByItself)
}
if (fullscreen?.matches) followPerson()
unframed?.addEventListener('change', followFrame)
fullscreen?.addEventListener('change', followFrame)

// On a Mac, full screen is one more way to have a window, and keeps its bars.
const isMac = navigator.platform.startsWith('Mac')
/** The page has the whole screen, and the bars lie over it while they are used. Only the start page can't do without. */
export const barsGiveWayProvider = atom((get) => {
  const tab = get(activeTabProvider)
  return get(isFilledByPerson) && !isMac && tab !== undefined && !isHomeContent(tab)
})

calmReasons.add('fullScreen', (get) => get(barsGiveWayProvider))

/** On a desktop the tabs stand there, and keep their place above the toolbar when the window's controls go. */
const keepsTitleBarProvider = atom(
  (get) => get(isUnframed) && get(isFullscreen) && get(desktopLayoutProvider) && !get(immersiveModeProvider),
)
store.sub(keepsTitleBarProvider, () =>
  document.documentElement.toggleAttribute('data-keeps-title-bar', store.get(keepsTitleBarProvider)),
)
/** Where the system draws no bar over the window, its controls lie on a bar of ours, as high as `--title-bar`. */
export const titleBarHeightProvider = atom((get) =>
  (get(isUnframed) && !get(isFullscreen)) || get(keepsTitleBarProvider) ? 30 : 0,
)

/** What the bar at the bottom takes while it rests at one of its ends. */
export const bottomBarHeights = { expanded: 72, minimized: 28 } as const

/** So far the bar has hardly moved. */
const hardlyMoved = 0.1
const isPageTall = atom(false)
/** The page grows before the bar gives way, and gets smaller once the bar is back: never in between. */
function followBar(): void {
  const { value } = bottomBar.progress
  if (value >= hardlyMoved) store.set(isPageTall, true)
  else if (value === 0 && !bottomBar.state.isDragging) store.set(isPageTall, false)
}
bottomBar.progress.subscribe(followBar)
store.sub(bottomBar.stateProvider, followBar)

const toolbarHeight = atom(52)
const sideBarWidth = atom(0)
/** The desktop's bars stand above the page and beside it, and say how much they take. */
export function setToolbarHeight(height: number): void {
  store.set(toolbarHeight, height)
}
export function setSideBarWidth(width: number): void {
  store.set(sideBarWidth, width)
}
const sidePanelWidth = atom(0)
/** On a desktop a panel can stand beside the page, at its right. */
export function setSidePanelWidth(width: number): void {
  store.set(sidePanelWidth, width)
}
const noticeHeight = atom(0)
/** Below the page there is room for a notice of this height, which tells the person what to do in it. */
export function setNoticeHeight(height: number): void {
  store.set(noticeHeight, height)
}

/** Where the page in front stands: whatever of it the bars would cover, nobody could reach. */
export const pageAreaProvider = atom((get): Rect => {
  const { width, height: wholeHeight } = get(windowSize)
  // Some systems lay it over the window in place of making that lower; the bars stand above it.
  const height = Math.max(wholeHeight - get(softKeyboardHeightProvider), 0)
  const titleBar = get(titleBarHeightProvider)
  // Who wants no bars at all looks after the title bar as well.
  if (!get(tabGesturePolicyProvider).hasBars) return { left: 0, top: 0, width, height }
  if (get(immersiveModeProvider))
    return { left: 0, top: titleBar, width, height: Math.max(height - titleBar, 0) }
  const barHeight = bottomBarHeights[get(isPageTall) ? 'minimized' : 'expanded']
  const right = get(desktopLayoutProvider) ? get(sidePanelWidth) : 0
  const [left, top, bottom] = get(barsGiveWayProvider)
    ? [0, 0, 0]
    : get(desktopLayoutProvider)
      ? [get(sideBarWidth), titleBar + get(toolbarHeight), 0]
      : [0, titleBar, barHeight]
  return {
    left,
    top,
    width: Math.max(width - left - right, 0),
    height: Math.max(height - top - bottom - get(noticeHeight), 0),
  }
})

/** How much the phone's bar has left to the page by giving way. */
export const leftToPageProvider = atom((get) => {
  const hasBar =
    get(tabGesturePolicyProvider).hasBars && !get(immersiveModeProvider) && !get(barsGiveWayProvider)
  const hasGivenWay = hasBar && !get(desktopLayoutProvider) && get(isPageTall)
  return hasGivenWay ? bottomBarHeights.expanded - bottomBarHeights.minimized : 0
})
