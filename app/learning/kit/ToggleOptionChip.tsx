import { Check } from 'lucide-react'
import type { ReactNode } from 'react'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import styles from './ToggleOptionChip.module.css'

interface ToggleOptionChipProps {
  readonly label: ReactNode
  readonly isSelected: boolean
  /** Hears what it should become. Without it the chip can't be pressed. */
  readonly onChanged?: ((isSelected: boolean) => void) | undefined
  readonly 'data-testid'?: string
}

/** One of a few short answers about oneself. */
export function ToggleOptionChip({ label, isSelected, onChanged, ...rest }: ToggleOptionChipProps) {
  return (
    <GlassActionButton
      {...rest}
      style={{ minWidth: 'var(--narrowest-chip, 136px)' }}
      borderColour={isSelected ? 'var(--accent)' : undefined}
      aria-pressed={isSelected}
      background={isSelected ? 'var(--sheet-overlay)' : undefined}
      contentColour="var(--foreground)"
      onPressed={onChanged && (() => onChanged(!isSelected))}
    >
      {isSelected && <Check aria-hidden size={15} className={styles.mark} />}
      <span className={styles.label}>{label}</span>
    </GlassActionButton>
  )
}
