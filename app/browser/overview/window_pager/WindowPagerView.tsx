import { useAtomValue } from 'jotai'
import type { ReactNode } from 'react'
import { useMotionStyle, useWhile } from '../../../design/motion/motion.ts'
import { type WorkspaceWindow, workspaceGraphProvider } from '../../workspace/workspace.ts'
import { TabGrid } from '../cards/TabGrid.tsx'
import type { Size } from '../grid_geometry.ts'
import { windowPager } from '../overview_windows.ts'
import { NewTabGroupCard } from './NewTabGroupCard.tsx'
import { lastPageLook, revealOf } from './new_group_geometry.ts'
import styles from './WindowPagerView.module.css'
import { settledWindowId } from './window_pager.ts'

/** The windows side by side; behind the last one lies the place for a new one. */
export function WindowPagerView({ size }: { readonly size: Size }) {
  const { windows } = useAtomValue(workspaceGraphProvider)
  const state = useAtomValue(windowPager.stateProvider)
  const settledId = settledWindowId(state)
  const isMoving = state.phase === 'sliderDragging' || state.phase === 'settling'
  const first = useWhile(windowPager.position, Math.floor)
  const last = useWhile(windowPager.position, Math.ceil)
  return (
    <div className={styles.pager} data-testid="browser-window-overview-pager">
      {last >= windows.length && <NewTabGroupCard size={size} windowCount={windows.length} />}
      {windows.map(
        (window, slot) =>
          slot >= first &&
          slot <= last && (
            <WindowPage
              key={window.id}
              {...{ window, slot, size }}
              isLast={slot === windows.length - 1}
              isInert={window.id !== settledId || isMoving}
            >
              <TabGrid window={window} size={size} isSettled={window.id === settledId} />
            </WindowPage>
          ),
      )}
    </div>
  )
}

interface WindowPageProps {
  readonly window: WorkspaceWindow
  readonly slot: number
  readonly size: Size
  readonly isLast: boolean
  readonly isInert: boolean
  readonly children: ReactNode
}

function WindowPage({ window, slot, size, isLast, isInert, children }: WindowPageProps) {
  const style = useMotionStyle([windowPager.position], (position) => {
    const { radius, shadow } = lastPageLook(isLast ? revealOf(position, slot + 1) : 0, size)
    return {
      // A page at rest is no layer of its own, so that live pages can lie between its cards and the bars.
      translate: position === slot ? 'none' : `${(slot - position) * size.width}px`,
      borderRadius: `${radius}px`,
      boxShadow: shadow,
    }
  })
  return (
    <div ref={style} className={styles.page} inert={isInert} data-testid={`browser-window-page-${window.id}`}>
      {children}
    </div>
  )
}
