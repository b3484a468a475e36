import { useEffect, useEffectEvent } from 'react'
import { onWindowCommand } from '../../pages/window_keys/window_keys.ts'

/** Opens the menu beside whose button it stands. */
export function MainMenuKey({ open }: { readonly open: () => void }) {
  const press = useEffectEvent(open)
  useEffect(() => onWindowCommand('openMenu', () => press()), [])
  return null
}
