import { useAtomValue } from 'jotai'
import type { ReactNode } from 'react'
import { useMotionStyle } from '../../design/motion/motion.ts'
import { addressBarDisplayText } from '../omnibox/omnibox.ts'
import { stage } from '../scene/stage.ts'
import { browserTabProvider } from '../tabs/open_tabs.ts'
import { addressText } from '../tabs/tab_state.ts'
import styles from './AddressCapsule.module.css'
import type { CapsuleMotion } from './capsule_motion.ts'
import { useTabSwipe } from './use_tab_swipe.ts'

/** The address of the tab in front, and a handle for the tab itself: it moves with it, and the neighbour's comes in. */
export function AddressCapsule({
  tabId,
  children,
}: {
  readonly tabId: string
  readonly children: ReactNode
}) {
  const { neighbourId, lookOf } = useTabSwipe(tabId)
  const isMoving = neighbourId !== undefined
  const styleOf = (name: keyof CapsuleMotion) => (aside: number, up: number) => {
    const { opacity, x, y, scale } = lookOf(name, aside, up)
    return { opacity, translate: `${x}px ${y}px`, scale }
  }
  const own = useMotionStyle([stage.aside, stage.lifted], styleOf('own'))
  const incoming = useMotionStyle([stage.aside, stage.lifted], styleOf('incoming'))
  return (
    <div className={styles.capsule} data-moves-tabs>
      <div ref={own} data-testid={isMoving ? 'browser-address-bar-peek-current' : undefined}>
        {children}
      </div>
      <div
        ref={incoming}
        className={styles.incoming}
        aria-hidden
        data-testid={isMoving ? 'browser-address-bar-peek-target' : undefined}
      >
        {neighbourId !== undefined && <NeighbourAddress tabId={neighbourId} />}
      </div>
    </div>
  )
}

function NeighbourAddress({ tabId }: { readonly tabId: string }) {
  return addressBarDisplayText(addressText(useAtomValue(browserTabProvider(tabId))))
}
