import { Ellipsis } from 'lucide-react'
import { useRef } from 'react'
import { GlassMenuButton } from '../../../design/menus/GlassMenuButton.tsx'
import { pair } from '../../../l10n/l10n.ts'
import { bottomBar } from '../bottom_bar_controller.ts'
import { mainMenuProvider } from './main_menu.ts'

export function MainMenuButton() {
  const showControls = useRef(() => {})
  return (
    <GlassMenuButton
      contentProvider={mainMenuProvider}
      icon={Ellipsis}
      label={pair('更多', 'More')}
      data-testid="browser-bottom-bar-menu-trigger"
      buttonAnchor="topRight"
      onOpenChanged={(isOpen) => {
        showControls.current()
        showControls.current = isOpen ? bottomBar.suppress('controls') : () => {}
      }}
    />
  )
}
