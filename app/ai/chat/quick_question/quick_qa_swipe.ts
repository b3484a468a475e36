import { atom } from 'jotai'
import type { PullReport } from '../../../../protocol/two_finger_pull.ts'
import { addressEditor } from '../../../browser/omnibox/address_bar.ts'
import { tabGesturePolicyProvider } from '../../../browser/reader/presentation/presentation.ts'
import { isSceneAtRestProvider, workspaceDestinationProvider } from '../../../browser/scene/scene_state.ts'
import { AnimatedValue, createTwoStateSpringMotion } from '../../../design/motion/motion.ts'
import { glassModalStackProvider } from '../../../design/overlays/overlay_stack.ts'
import { store } from '../../../platform/store.ts'
import { aiAgentAvailable } from '../../switch/ai_switch.ts'

type QuickQaGestureState = 'idle' | 'dragging' | 'animatingExpand' | 'expanded' | 'animatingCollapse'

/** So far two fingers draw before letting go opens the chat. */
const openDistance = 70
const panelSpring = { bounce: 0.35, durationMs: 500 }
const fastest = 18

const stateProvider = atom<QuickQaGestureState>('idle')
export const quickQaSwipeProvider = atom((get) => get(stateProvider))

const isBlockedProvider = atom(
  (get) =>
    !get(aiAgentAvailable) ||
    !get(tabGesturePolicyProvider).hasNeighbours ||
    !get(isSceneAtRestProvider) ||
    get(workspaceDestinationProvider) === 'overview' ||
    get(addressEditor.isEditingProvider) ||
    get(glassModalStackProvider).length > 0,
)

/** The chat that two fingers draw down over whatever a tab shows. */
export const quickQaSwipe = {
  /** How much of the chat is there. */
  panel: new AnimatedValue(0, { lowerBound: 0 }),
  /** From the pill to the whole bar. */
  composer: createTwoStateSpringMotion({
    startValue: 0,
    threshold: 0.85,
    forwardDurationMs: 240,
    forwardBounce: 0.18,
    reverseDurationMs: 300,
    reverseBounce: 0.26,
  }),

  follow({ phase, distance, pixelsPerSecond }: PullReport): void {
    const state = store.get(stateProvider)
    if (
      phase === 'start' &&
      (state === 'animatingCollapse' || (state === 'idle' && !store.get(isBlockedProvider)))
    )
      store.set(stateProvider, 'dragging')
    if (store.get(stateProvider) !== 'dragging') return
    const velocity = pixelsPerSecond / openDistance
    if (phase === 'end' && distance >= openDistance) this.expand(velocity)
    else if (phase === 'end' || phase === 'cancel') this.collapse(velocity)
    else {
      const progress = Math.min(Math.max(distance / openDistance, 0), 1)
      this.panel.set(progress)
      this.composer.jumpTo(progress)
    }
  },

  expand(velocity = 0): void {
    store.set(stateProvider, 'animatingExpand')
    this.composer.jumpTo(1, within(velocity))
    void this.panel.springTo(1, { ...panelSpring, velocity: within(velocity) }).then((hasArrived) => {
      if (hasArrived && store.get(stateProvider) === 'animatingExpand') store.set(stateProvider, 'expanded')
    })
  },

  collapse(velocity = 0): void {
    store.set(stateProvider, 'animatingCollapse')
    this.composer.jumpTo(0, within(velocity))
    void this.panel.springTo(0, { ...panelSpring, velocity: within(velocity) }).then((hasArrived) => {
      if (hasArrived && store.get(stateProvider) === 'animatingCollapse') store.set(stateProvider, 'idle')
    })
  },
}

function within(velocity: number): number {
  return Math.min(Math.max(velocity, -fastest), fastest)
}
