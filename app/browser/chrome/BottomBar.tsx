import { useMotionStyle } from '../../design/motion/motion.ts'
import { PageControls } from '../plain_shell/PlainControls.tsx'
import { stage } from '../scene/stage.ts'
import styles from './bars.module.css'

/** The phone's bar: the page ends where it begins. */
export function BottomBar({ tabId }: { readonly tabId: string }) {
  const style = useMotionStyle([stage.progress], (progress) => ({
    opacity: Math.max(1 - progress * 3, 0),
    translate: `0 ${Math.min(progress, 1) * 24}px`,
  }))
  return (
    <div ref={style} className={styles.bottomBar} data-testid="browser-bottom-bar">
      <PageControls key={tabId} tabId={tabId} />
    </div>
  )
}
