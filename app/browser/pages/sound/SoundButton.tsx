import { Volume2, VolumeX } from 'lucide-react'
import { findTab } from '../../tabs/open_tabs.ts'
import type { BrowserTabState } from '../../tabs/tab_state.ts'
import styles from './SoundButton.module.css'
import { isMuted, soundCommandName, toggleSound } from './tab_sound.ts'

interface SoundButtonProps {
  readonly state: BrowserTabState
  readonly className: string | undefined
  readonly size: number
}

/** Only on a tab that is heard or silenced; a press changes that. */
export function SoundButton({ state, className, size }: SoundButtonProps) {
  const isHeard = state.isAudible && !state.isQuietBehind
  if (!isHeard && !isMuted(state)) return undefined
  const { id } = state.tab
  const [Icon, label] = [isMuted(state) ? VolumeX : Volume2, soundCommandName(state)]
  return (
    <button
      type="button"
      className={`${styles.button} ${className}`}
      aria-label={label}
      title={label}
      onClick={() => toggleSound(findTab(id))}
      data-testid={`tab-sound-${id}`}
    >
      <Icon size={size} aria-hidden />
    </button>
  )
}
