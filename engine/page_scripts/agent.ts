import type { FrameLookWish, FrameStepWish } from '../../protocol/agent_page_words.ts'
import { act, reach } from './agent/act.ts'
import { countSuspects, noteClosedRoot, takeSuspects } from './agent/drawn_tree.ts'
import { noteFrame, reachFrame } from './agent/frames.ts'
import { look } from './agent/look.ts'
import { beginReferences } from './agent/references.ts'
import { holdsSecrets } from './agent/secret_fields.ts'
import { untilStill } from './agent/stillness.ts'
import { world } from './world.ts'

/** Put into the frames of a page only when an assistant looks at it or works in it. */
world.answer('agentLook', (wish) => {
  const { documentNumber } = wish as FrameLookWish
  const documentMark = beginReferences(documentNumber)
  return { ...look(wish as FrameLookWish), documentMark, suspects: countSuspects() }
})
world.answer('agentAct', (wish) => act(wish as FrameStepWish))
world.answer('agentReach', (reference) => reach(reference as string))
world.answer('agentReachFrame', (point) => reachFrame(point as Parameters<typeof reachFrame>[0]))
world.answer('agentSecrets', (wish) => holdsSecrets(wish as Parameters<typeof holdsSecrets>[0]))
world.answer('agentStill', untilStill)

/** Elements that may hide something, for the engine to look into. */
world.answer('agentSuspects', takeSuspects)
world.answer('agentRoot', (value) => {
  const { element, root } = value as { readonly element: Element; readonly root: ShadowRoot }
  noteClosedRoot(element, root)
})
world.answer('agentFrame', (value) => {
  const { element, frameId } = value as { readonly element: Element; readonly frameId: string }
  noteFrame(element, frameId)
})
