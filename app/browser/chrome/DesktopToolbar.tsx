import { useLayoutEffect, useRef } from 'react'
import { useMotionStyle } from '../../design/motion/motion.ts'
import { PageControls, TabChips } from '../plain_shell/PlainControls.tsx'
import { stage } from '../scene/stage.ts'
import type { WorkspaceWindow } from '../workspace/workspace.ts'
import styles from './DesktopToolbar.module.css'
import { setToolbarHeight } from './page_area.ts'

interface DesktopToolbarProps {
  readonly window: WorkspaceWindow
  readonly tabId: string
}

/** The desktop's bars above the page. */
export function DesktopToolbar({ window, tabId }: DesktopToolbarProps) {
  const bars = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const element = bars.current as HTMLElement
    const tellHeight = () => setToolbarHeight(element.offsetHeight)
    tellHeight()
    const follow = new ResizeObserver(tellHeight)
    follow.observe(element)
    return () => follow.disconnect()
  }, [])
  const style = useMotionStyle([stage.progress], (progress) => ({ opacity: Math.max(1 - progress * 3, 0) }))
  return (
    <div ref={bars} className={styles.toolbar} data-testid="browser-desktop-toolbar">
      <div ref={style}>
        <div className={styles.background} data-testid="browser-desktop-chrome-background" />
        <TabChips window={window} />
        <PageControls tabId={tabId} />
      </div>
    </div>
  )
}
