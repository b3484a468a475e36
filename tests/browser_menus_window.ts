import '../app/main.tsx'
import { Globe } from 'lucide-react'
import { desktopPanels, openDesktopPanel } from '../app/browser/chrome/desktop_panels.ts'
import { mainMenu } from '../app/browser/chrome/menus/main_menu.ts'
import { pageMenu } from '../app/browser/chrome/menus/page_menu.ts'

/** The browser with a feature that adds an entry to each menu, and a panel. */
desktopPanels.add('browser-desktop-account', { render: () => 'Added panel' })
mainMenu.add('learning', () => ({
  title: 'Added to the browser',
  icon: Globe,
  onSelected: () => void openDesktopPanel('browser-desktop-account'),
}))
pageMenu.add('browser-page-menu-create-notebook-action', () => ({ title: 'Added to the page', icon: Globe }))
