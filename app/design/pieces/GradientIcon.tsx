import type { LucideIcon } from 'lucide-react'
import { useId } from 'react'

interface GradientIconProps {
  readonly icon: LucideIcon
  readonly size: number
}

/** An icon drawn in the colours of the accent gradient. */
export function GradientIcon({ icon: Icon, size }: GradientIconProps) {
  const gradient = useId()
  return (
    <Icon aria-hidden size={size} stroke={`url(#${gradient})`}>
      <linearGradient id={gradient} gradientUnits="userSpaceOnUse" x1="0" y1="0" x2="24" y2="24">
        <stop offset="0" stopColor="var(--accent-start)" />
        <stop offset="0.5" stopColor="var(--accent-middle)" />
        <stop offset="1" stopColor="var(--accent-end)" />
      </linearGradient>
    </Icon>
  )
}
