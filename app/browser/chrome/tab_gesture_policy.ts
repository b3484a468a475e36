import { atom, type Getter } from 'jotai'
import { FeatureDoor } from '../../platform/feature_door.ts'
import type { InternalPageTarget } from '../tabs/internal_pages.ts'
import { pageOf } from '../tabs/tab_state.ts'
import { activeTabProvider } from '../workspace/workspace.ts'

/** What the person can do with a tab from its bars. */
export interface TabGesturePolicy {
  /** Without bars the page has the whole window, and no gesture leads out of it. */
  readonly hasBars: boolean
  /** Whether its neighbours can take its place under a finger. */
  readonly hasNeighbours: boolean
}

const ordinary: TabGesturePolicy = { hasBars: true, hasNeighbours: true }

/** A page of our own that guides the person adds what holds for its tab now. */
export const tabGesturePolicies = new FeatureDoor<
  InternalPageTarget,
  (get: Getter, tabId: string) => TabGesturePolicy
>(['onboarding'])

/** Of the tab in front. */
export const tabGesturePolicyProvider = atom((get) => {
  const state = get(activeTabProvider)
  return (state && tabGesturePolicies.get(pageOf(state))?.(get, state.tab.id)) ?? ordinary
})
