import { useAtomValue } from 'jotai'
import { useSyncExternalStore } from 'react'
import { useGlassModal } from '../../design/overlays/glass_modal_scope.ts'
import { desktopLayoutProvider } from '../../webview/user_agent/user_agent.ts'
import { leaveSettings } from '../leave_settings.ts'
import { CompactSettingsShell } from './CompactSettingsShell.tsx'
import { WideSettingsShell, type WideSettingsShellProps } from './WideSettingsShell.tsx'

const roomy = matchMedia('(min-width: 600px) and (min-height: 600px)')

/** All settings, in the layout that the window has room for. */
export function BrowserSettingsPage({ isFramed }: Pick<WideSettingsShellProps, 'isFramed'>) {
  const { close } = useGlassModal()
  const isDesktop = useAtomValue(desktopLayoutProvider)
  const isRoomy = useSyncExternalStore(followRoom, () => roomy.matches)
  const leave = () => void leaveSettings(close)
  return isDesktop || isRoomy ? (
    <WideSettingsShell isFramed={isFramed} onClose={leave} />
  ) : (
    <CompactSettingsShell onClose={leave} />
  )
}

function followRoom(onChange: () => void): () => void {
  roomy.addEventListener('change', onChange)
  return () => roomy.removeEventListener('change', onChange)
}
