import type { LucideIcon } from 'lucide-react'
import { PressableBox } from '../press/PressableBox.tsx'
import { GlassDecoratedBox } from '../surface/GlassDecoratedBox.tsx'
import styles from './GlassPillGroup.module.css'
import { HoverTip } from './HoverTip.tsx'

export interface GlassPillAction {
  readonly label: string
  readonly icon: LucideIcon
  /** An action without it is disabled. */
  readonly onTap?: (() => void) | undefined
  /** The element's key. */
  readonly key?: string
}

/** Icon actions in a pill, at the head of a page. */
export function GlassPillGroup({ actions }: { actions: readonly GlassPillAction[] }) {
  return (
    <GlassDecoratedBox
      className={styles.group}
      cornerRadius={22}
      fillColour="var(--container-surface)"
      borderColour="var(--rim-overlay)"
      borderWidth={0.5}
      shadow="var(--medium-shadow)"
    >
      {actions.map((action) => (
        <GlassPillActionCell key={action.key ?? action.label} {...{ action }} />
      ))}
    </GlassDecoratedBox>
  )
}

function GlassPillActionCell({ action: { label, icon: Icon, onTap, key } }: { action: GlassPillAction }) {
  return (
    <HoverTip text={label}>
      <PressableBox
        className={styles.cell}
        onTap={onTap}
        borderRadius={19}
        aria-label={label}
        data-testid={key}
      >
        <Icon aria-hidden size={22} />
      </PressableBox>
    </HoverTip>
  )
}
