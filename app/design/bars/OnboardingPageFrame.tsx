import type { ReactNode } from 'react'
import styles from './OnboardingPageFrame.module.css'

interface OnboardingPageFrameProps {
  /** Some step of the flow has a second button, so all of them keep room for it. */
  readonly hasSecondaryAction?: boolean
  readonly children: ReactNode
}

/** One step of the introduction, above the buttons that all steps share. */
export function OnboardingPageFrame({ hasSecondaryAction = false, children }: OnboardingPageFrameProps) {
  return (
    <div className={styles.frame} data-two-actions={hasSecondaryAction || undefined}>
      {children}
    </div>
  )
}
