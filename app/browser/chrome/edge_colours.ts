import { type Atom, atom } from 'jotai'
import type { EdgeColors } from '../../../protocol/page_reports.ts'
import { FeatureDoor } from '../../platform/feature_door.ts'
import { store } from '../../platform/store.ts'
import { observeEdgeColors } from '../../webview/edge_colors.ts'
import type { VexlanWebViewController } from '../../webview/page_view.ts'
import type { InternalPageTarget } from '../tabs/internal_pages.ts'
import { findTab } from '../tabs/open_tabs.ts'
import { pageOf } from '../tabs/tab_state.ts'
import { activeTabProvider } from '../workspace/workspace.ts'

const edgeColours = atom<EdgeColors>([null, null])
/** Those of our own pages that have any, by their page. */
export const ownPageEdgeColours = new FeatureDoor<InternalPageTarget, Atom<EdgeColors>>(['home'])

/** Those of what lies over the page in front, while there is such a thing. */
export const coveringEdgeColours = new FeatureDoor<'reader', Atom<EdgeColors | undefined>>(['reader'])

/** What the page in front shows at its top and bottom edge. */
export const edgeColoursProvider = atom((get): EdgeColors => {
  for (const [, covering] of coveringEdgeColours.entries()) {
    const colours = get(covering)
    if (colours) return colours
  }
  const state = get(activeTabProvider)
  const ownPage = state && ownPageEdgeColours.get(pageOf(state))
  return get(ownPage ?? edgeColours)
})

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

export function cssColour(argb: number): string {
  return `#${(argb & 0xffffff).toString(16).padStart(6, '0')}`
}
