import { useAtomValue } from 'jotai'
import { Ellipsis } from 'lucide-react'
import { useRef } from 'react'
import { GlassMenuButton } from '../../../design/menus/GlassMenuButton.tsx'
import { pair } from '../../../l10n/l10n.ts'
import { desktopLayoutProvider } from '../../../webview/user_agent/user_agent.ts'
import { bottomBar } from '../bottom_bar_controller.ts'
import { mainMenuProvider } from './main_menu.ts'

export function MainMenuButton() {
  const isDesktop = useAtomValue(desktopLayoutProvider)
  const showControls = useRef(() => {})
  return (
    <GlassMenuButton
      contentProvider={mainMenuProvider}
      icon={Ellipsis}
      label={pair('更多', 'More')}
      data-testid={isDesktop ? 'browser-desktop-menu' : 'browser-bottom-bar-menu-trigger'}
      buttonAnchor={isDesktop ? 'bottomRight' : 'topRight'}
      onOpenChanged={(isOpen) => {
        showControls.current()
        showControls.current = isOpen ? bottomBar.suppress('controls') : () => {}
      }}
    />
  )
}
