import type { LucideIcon } from 'lucide-react'
import { CircleIconButton } from '../../design/buttons/CircleIconButton.tsx'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import styles from './flow_buttons.module.css'

interface FlowPrimaryButtonProps {
  readonly label: string
  readonly icon?: LucideIcon
  /** A button without it is disabled. */
  readonly onPressed: (() => void) | undefined
  /** As wide as its words, in place of the row. */
  readonly isNarrow?: boolean
  readonly 'data-testid'?: string
}

/** What a step of the flow leads to. */
export function FlowPrimaryButton({ label, icon, onPressed, isNarrow, ...rest }: FlowPrimaryButtonProps) {
  return (
    <GlassActionButton
      {...rest}
      {...{ label, icon, onPressed }}
      iconSize={19}
      height={48}
      cornerRadius={24}
      width={isNarrow ? undefined : '100%'}
      background="var(--action)"
      className={styles.primary ?? ''}
    />
  )
}

interface FlowIconButtonProps {
  readonly label: string
  readonly icon: LucideIcon
  readonly onPressed: (() => void) | undefined
  readonly 'data-testid'?: string
}

export function FlowIconButton({ label, ...rest }: FlowIconButtonProps) {
  return <CircleIconButton {...rest} tooltip={label} iconSize={20} />
}
