import { glassModalStack } from '../../../design/overlays/overlay_stack.ts'
import { store } from '../../../platform/store.ts'
import { isAddressTypedProvider } from '../../omnibox/omnibox.ts'

const stillTypingMs = 2000
let lastKeyAtMs = Number.NEGATIVE_INFINITY
addEventListener('keydown', () => (lastKeyAtMs = performance.now()), true)

/** Below a page of ours the field waits with what was typed. */
export const isAddressTyped = () => store.get(isAddressTypedProvider) && !glassModalStack.hasPage

/**
 * For a question that comes by itself: it would take the next letters, and Enter would answer it. A panel of ours keeps
 * nobody from answering: often it is what waits for the network.
 */
export async function untilNobodyTypes(): Promise<void> {
  const isBusy = () =>
    isAddressTyped() || glassModalStack.top?.isMenu || performance.now() - lastKeyAtMs < stillTypingMs
  while (isBusy()) await new Promise((resolve) => setTimeout(resolve, 100))
}
