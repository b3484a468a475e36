import type { LucideIcon } from 'lucide-react'
import { useState } from 'react'
import styles from './SwitchingIcon.module.css'

interface SwitchingIconProps {
  readonly icon: LucideIcon
  readonly size: number
  readonly durationMs?: number
}

/** An icon that fades into the place of the one before it. */
export function SwitchingIcon({ icon: Icon, size, durationMs = 0 }: SwitchingIconProps) {
  const [shown, setShown] = useState<{ icon: LucideIcon; before?: LucideIcon | undefined }>({ icon: Icon })
  if (shown.icon !== Icon) setShown({ icon: Icon, before: durationMs > 0 ? shown.icon : undefined })
  const Before = shown.before
  if (!Before) return <Icon aria-hidden size={size} />
  const animationDuration = `${durationMs}ms`
  return (
    <span className={styles.both}>
      <Before aria-hidden size={size} className={styles.leaving} style={{ animationDuration }} />
      <Icon
        aria-hidden
        size={size}
        className={styles.coming}
        style={{ animationDuration }}
        onAnimationEnd={() => setShown({ icon: Icon })}
      />
    </span>
  )
}
