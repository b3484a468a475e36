import type { ReactNode } from 'react'
import styles from './TabWebViewFrame.module.css'

interface TabWebViewFrameProps {
  readonly topStripColour: string
  readonly bottomStripColour: string
  /** Keeps the page below the status bar; otherwise it reaches under it. */
  readonly insetTop: boolean
  readonly insetSides: boolean
  readonly children: ReactNode
}

/** Keeps a tab's page off the system's bars and colours the strips behind them. */
export function TabWebViewFrame({
  topStripColour,
  bottomStripColour,
  insetTop,
  insetSides,
  children,
}: TabWebViewFrameProps) {
  return (
    <div className={styles.frame}>
      <div className={styles.topStrip} style={{ background: topStripColour }} />
      <div className={styles.bottomStrip} style={{ background: bottomStripColour }} />
      <div
        className={styles.page}
        data-inset-top={insetTop || undefined}
        data-inset-sides={insetSides || undefined}
      >
        {children}
      </div>
    </div>
  )
}
