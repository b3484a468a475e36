import { useAtomValue } from 'jotai'
import { useWhile } from '../../design/motion/motion.ts'
import { strideOf } from '../scene/card_frame.ts'
import { stage } from '../scene/stage.ts'
import { activeWindowProvider } from '../workspace/workspace.ts'
import { type CapsuleLook, type CapsuleMotion, capsuleMotion } from './capsule_motion.ts'
import { pageAreaProvider } from './page_area.ts'

interface TabSwipe {
  /** The neighbour that a finger draws into the place of the tab; none while nobody does. */
  readonly neighbourId: string | undefined
  /** How what belongs to a tab moves with it. */
  readonly lookOf: (name: keyof CapsuleMotion, aside: number, up?: number) => CapsuleLook
}

export function useTabSwipe(tabId: string | undefined): TabSwipe {
  const area = useAtomValue(pageAreaProvider)
  const { tabIds = [] } = useAtomValue(activeWindowProvider) ?? {}
  const side = useWhile(stage.aside, (aside) => -Math.sign(aside))
  const at = tabIds.indexOf(tabId ?? '')
  const neighbourId = side === 0 || at < 0 ? undefined : tabIds[at + side]
  return {
    neighbourId,
    lookOf: (name, aside, up = 0) => {
      const size = { share: Math.abs(aside) / strideOf(area), windowWidth: area.width }
      return capsuleMotion(neighbourId === undefined ? 0 : aside, up, size)[name]
    },
  }
}
