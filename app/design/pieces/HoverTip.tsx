import type { ReactElement } from 'react'
import { Tooltip, TooltipTrigger } from 'react-aria-components/Tooltip'
import styles from './HoverTip.module.css'

interface HoverTipProps {
  readonly text: string
  /** One pressable element. */
  readonly children: ReactElement
}

/** Says what an icon does when a mouse or the keyboard focus rests on it. */
export function HoverTip({ text, children }: HoverTipProps) {
  if (!text) return children
  return (
    <TooltipTrigger delay={600} closeDelay={100}>
      {children}
      <Tooltip className={styles.tip ?? ''} offset={6}>
        {text}
      </Tooltip>
    </TooltipTrigger>
  )
}
