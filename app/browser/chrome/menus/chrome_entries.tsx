/** What the bars themselves put into the menus. */
import { AArrowUp, Plus, Printer, Scan, Settings, Share } from 'lucide-react'
import { presentActionError } from '../../../design/overlays/action_errors.ts'
import { currentTranslations, pair } from '../../../l10n/l10n.ts'
import { openBrowserSettings } from '../../../settings/settings.ts'
import { settingsHints } from '../../../settings/settings_door.ts'
import { presentationProvider } from '../../reader/presentation/presentation.ts'
import { openNewTab } from '../../scene/scene.ts'
import { activeWindowProvider } from '../../workspace/workspace.ts'
import { enterImmersiveMode } from '../immersive/immersive_mode.ts'
import { shareActivePage } from '../sharing/share_page.tsx'
import { mainMenu } from './main_menu.ts'
import { pageMenu, siteTools } from './page_menu.ts'
import { ZoomRow } from './ZoomRow.tsx'

const texts = () => currentTranslations().browser

mainMenu.add('share', (get) => ({
  title: texts().menu.share,
  icon: Share,
  enabled: get(presentationProvider).share !== undefined,
  onSelected: shareActivePage,
}))

mainMenu.add('new_tab', (get) => {
  const window = get(activeWindowProvider)
  return (
    window && {
      title: texts().menu.newTab,
      icon: Plus,
      pinnedToFooter: true,
      rowHeight: 52,
      onSelected: () => openNewTab(window.id),
    }
  )
})

mainMenu.add('settings', () => ({
  title: texts().menu.settings,
  icon: Settings,
  onSelected: openBrowserSettings,
}))

settingsHints.add('zoom', {
  searchWords: () => pair('缩放 放大 文字大小 字体大小 字号', 'zoom, text size, font size, larger text'),
  text: () =>
    pair(
      '文字大小和缩放在地址旁的“页面菜单”中调整。',
      'Text size and zoom are in the Page Menu, beside the address.',
    ),
})

settingsHints.add('print', {
  searchWords: () => pair('打印 打印机 存为 PDF 保存网页', 'print, printer, save page as PDF'),
  text: () =>
    pair(
      '打印网页或将其存为 PDF，在地址旁“页面菜单”的“网站设置”中。',
      'Pages are printed, or kept as a PDF, under Website Settings in the Page Menu, beside the address.',
    ),
})

pageMenu.add('browser-page-zoom-action', (get) => {
  const { zoom } = get(presentationProvider)
  return (
    zoom && {
      title: texts().desktopChrome.controlCenter.pageView,
      icon: AArrowUp,
      tapOnly: true,
      closesMenu: false,
      trailing: <ZoomRow content={zoom} />,
    }
  )
})

siteTools.add('browser-page-print-action', (get) => {
  const { print } = get(presentationProvider)
  return print && { title: texts().pageMenu.popup.print, icon: Printer, onSelected: print }
})

pageMenu.add('browser-page-menu-immersive-action', () => ({
  title: texts().pageMenu.actions.immersiveMode,
  icon: Scan,
  onSelected: () =>
    enterImmersiveMode().catch((error) => presentActionError(error, texts().pageMenu.actions.immersiveMode)),
}))
