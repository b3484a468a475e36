import { type ReactElement, useEffect, useState } from 'react'
import { Tooltip, TooltipTrigger } from 'react-aria-components/Tooltip'
import { flushSync } from 'react-dom'
import styles from './HoverTip.module.css'

interface HoverTipProps {
  readonly text: string
  /** One pressable element. */
  readonly children: ReactElement
}

/** Says what an icon does when a mouse or the keyboard focus rests on it. */
export function HoverTip({ text, children }: HoverTipProps) {
  const [isOpen, setOpen] = useState(false)
  useEffect(() => {
    if (!isOpen) return
    // Open, it would keep the key for itself, and nobody means a tip by it.
    const close = ({ key }: KeyboardEvent) => {
      if (key === 'Escape') flushSync(() => setOpen(false))
    }
    addEventListener('keydown', close, true)
    return () => removeEventListener('keydown', close, true)
  }, [isOpen])
  if (!text) return children
  return (
    <TooltipTrigger delay={600} closeDelay={100} isOpen={isOpen} onOpenChange={setOpen}>
      {children}
      <Tooltip className={styles.tip ?? ''} offset={6}>
        {text}
      </Tooltip>
    </TooltipTrigger>
  )
}
