import { useAtomValue } from 'jotai'
import type { ReactNode } from 'react'
import { useMotionStyle, useWhile } from '../../design/motion/motion.ts'
import { addressBarDisplayText } from '../omnibox/omnibox.ts'
import { strideOf } from '../scene/card_frame.ts'
import { stage } from '../scene/stage.ts'
import { browserTabProvider } from '../tabs/open_tabs.ts'
import { addressText } from '../tabs/tab_state.ts'
import { activeWindowProvider } from '../workspace/workspace.ts'
import styles from './AddressCapsule.module.css'
import { type CapsuleMotion, capsuleMotion } from './capsule_motion.ts'
import { pageAreaProvider } from './page_area.ts'

/** The address of the tab in front, and a handle for the tab itself: it moves with it, and the neighbour's comes in. */
export function AddressCapsule({
  tabId,
  children,
}: {
  readonly tabId: string
  readonly children: ReactNode
}) {
  const area = useAtomValue(pageAreaProvider)
  const { tabIds = [] } = useAtomValue(activeWindowProvider) ?? {}
  const side = useWhile(stage.aside, (aside) => -Math.sign(aside))
  const neighbourId = side === 0 ? undefined : tabIds[tabIds.indexOf(tabId) + side]
  const lookOf = (name: keyof CapsuleMotion) => (aside: number, up: number) => {
    const size = { share: Math.abs(aside) / strideOf(area), windowWidth: area.width }
    const { opacity, x, y, scale } = capsuleMotion(neighbourId === undefined ? 0 : aside, up, size)[name]
    return { opacity, translate: `${x}px ${y}px`, scale }
  }
  const own = useMotionStyle([stage.aside, stage.lifted], lookOf('own'))
  const incoming = useMotionStyle([stage.aside, stage.lifted], lookOf('incoming'))
  return (
    <div className={styles.capsule} data-moves-tabs>
      <div ref={own}>{children}</div>
      <div ref={incoming} className={styles.incoming} aria-hidden>
        {neighbourId !== undefined && <NeighbourAddress tabId={neighbourId} />}
      </div>
    </div>
  )
}

function NeighbourAddress({ tabId }: { readonly tabId: string }) {
  return addressBarDisplayText(addressText(useAtomValue(browserTabProvider(tabId))))
}
