import { useSyncExternalStore } from 'react'
import { WorkspaceGlowBackdrop } from '../../design/surface/glow_backdrops.tsx'
import { OverviewChrome } from './chrome/OverviewChrome.tsx'
import type { Size } from './grid_geometry.ts'
import styles from './Overview.module.css'
import { WindowPagerView } from './window_pager/WindowPagerView.tsx'

/** All tabs of all windows as cards. It fills the window. */
export function Overview() {
  const size = useWindowSize()
  return (
    <div className={styles.overview} data-testid="workspace-overview">
      <WorkspaceGlowBackdrop />
      <WindowPagerView size={size} />
      <OverviewChrome size={size} />
    </div>
  )
}

let lastSize: Size = { width: 0, height: 0 }

function readWindowSize(): Size {
  if (lastSize.width !== innerWidth || lastSize.height !== innerHeight) {
    lastSize = { width: innerWidth, height: innerHeight }
  }
  return lastSize
}

function onResize(listener: () => void): () => void {
  addEventListener('resize', listener)
  return () => removeEventListener('resize', listener)
}

function useWindowSize(): Size {
  return useSyncExternalStore(onResize, readWindowSize)
}
