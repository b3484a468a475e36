import { atom } from 'jotai'
import type { EdgeColors } from '../../../protocol/page_reports.ts'
import { store } from '../../platform/store.ts'
import { observeEdgeColors } from '../../webview/edge_colors.ts'
import type { VexlanWebViewController } from '../../webview/page_view.ts'
import { findTab } from '../tabs/open_tabs.ts'
import { activeTabProvider } from '../workspace/workspace.ts'

const edgeColours = atom<EdgeColors>([null, null])
/** What the page in front shows at its top and bottom edge. */
export const edgeColoursProvider = atom((get) => get(edgeColours))

/** Whoever comes back to a page finds the bar in its colour at once. */
const lastKnown = new WeakMap<VexlanWebViewController, EdgeColors>()
const unknown: EdgeColors = [null, null]

let observed: VexlanWebViewController | undefined
let endObserving = () => {}

function followFront(): void {
  const state = store.get(activeTabProvider)
  const tab = findTab(state?.tab.id ?? '')
  // What a hidden page looks like nobody needs to know.
  const page = tab?.isPageShown ? tab.page : undefined
  if (page === observed) return
  endObserving()
  observed = page
  store.set(edgeColours, (page && lastKnown.get(page)) ?? unknown)
  endObserving = () => {}
  if (!page) return
  endObserving = observeEdgeColors(page, (colours) => {
    lastKnown.set(page, colours)
    store.set(edgeColours, colours)
  })
}
store.sub(activeTabProvider, followFront)

/** For text above it. */
export function isDarkColour(argb: number): boolean {
  const [red = 0, green = 0, blue = 0] = [16, 8, 0].map((shift) => {
    const part = ((argb >>> shift) & 0xff) / 255
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue <= 0.5
}

export function cssColour(argb: number): string {
  return `#${(argb & 0xffffff).toString(16).padStart(6, '0')}`
}
