import { atom } from 'jotai'
import type { Rect } from '../../design/controls/chip_rects.ts'
import { store } from '../../platform/store.ts'
import { desktopLayoutProvider } from '../../webview/user_agent/user_agent.ts'

const windowSize = atom({ width: globalThis.innerWidth ?? 0, height: globalThis.innerHeight ?? 0 })
export const windowSizeProvider = atom((get) => get(windowSize))
globalThis.addEventListener?.('resize', () => {
  store.set(windowSize, { width: innerWidth, height: innerHeight })
})

/** What the bar at the bottom takes while it rests there. */
export const bottomBarHeight = 72

/** As it is for a window with tabs; it tells when it is not. */
const toolbarHeight = atom(104)
/** The desktop's bars stand above the page and say how high they are. */
export function setToolbarHeight(height: number): void {
  store.set(toolbarHeight, height)
}

/** Where the page in front stands: whatever of it the bars would cover, nobody could reach. */
export const pageAreaProvider = atom((get): Rect => {
  const { width, height } = get(windowSize)
  const [top, bottom] = get(desktopLayoutProvider) ? [get(toolbarHeight), 0] : [0, bottomBarHeight]
  return { left: 0, top, width, height: Math.max(height - top - bottom, 0) }
})
