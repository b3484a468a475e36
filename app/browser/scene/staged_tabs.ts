import type { Rect } from '../../design/controls/chip_rects.ts'
import { store } from '../../platform/store.ts'
import type { Point } from './card_frame.ts'
import type { FlightPoint } from './flight.ts'
import { stagedTabIds } from './scene_state.ts'
import { StagedTab } from './staged_tab.ts'

/** The tabs of the scene, the topmost last. React hears which there are and gives each a surface. */
export class StagedTabs {
  readonly #tabs = new Map<string, StagedTab>()
  readonly #surfaces = new Map<string, HTMLElement>()

  get all(): readonly StagedTab[] {
    return [...this.#tabs.values()]
  }

  get(tabId: string | undefined): StagedTab | undefined {
    return this.#tabs.get(tabId ?? '')
  }

  /** The topmost in flight at this place. */
  inFlightAt({ x, y }: Point): StagedTab | undefined {
    return this.all.findLast(
      ({ flight, point: { left, top, width, height } }) =>
        flight && x >= left && x < left + width && y >= top && y < top + height,
    )
  }

  add(tabId: string, point: FlightPoint): StagedTab {
    const tab = new StagedTab(tabId, point, () => this.#surfaces.get(tabId))
    this.#tabs.set(tabId, tab)
    return tab
  }

  raise(tab: StagedTab): void {
    this.#tabs.delete(tab.tabId)
    this.#tabs.set(tab.tabId, tab)
    tab.isRaised = true
    tab.isLive = true
  }

  remove({ tabId }: StagedTab): void {
    this.#tabs.get(tabId)?.leave()
    this.#tabs.delete(tabId)
  }

  attach(tabId: string, surface: HTMLElement): () => void {
    this.#surfaces.set(tabId, surface)
    return () => {
      if (this.#surfaces.get(tabId) === surface) this.#surfaces.delete(tabId)
    }
  }

  draw(area: Rect): void {
    for (const [place, tab] of this.all.entries()) tab.draw(area, place)
  }

  /** After tabs have come, gone or begun to fly. */
  publish(): void {
    const tabIds = [...this.#tabs.keys()]
    if (tabIds.join() !== store.get(stagedTabIds).join()) store.set(stagedTabIds, tabIds)
  }
}
