import type { LucideIcon } from 'lucide-react'
import { CircleIconButton } from '../buttons/CircleIconButton.tsx'

interface GlassTopBarActionProps {
  readonly icon: LucideIcon
  readonly label: string
  readonly onTap?: (() => void) | undefined
  readonly iconColour?: string
  readonly 'data-testid'?: string
}

/** The button at the end of a page's top bar. */
export function GlassTopBarAction({ label, onTap, ...rest }: GlassTopBarActionProps) {
  return (
    <CircleIconButton
      {...rest}
      tooltip={label}
      onPressed={onTap}
      size={48}
      iconSize={24}
      background="light-dark(#fff, var(--raised-surface))"
      shadow="0 6px 16px light-dark(#0000001f, #0000)"
    />
  )
}
