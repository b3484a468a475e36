/** Files that pages give: the question, the list, and a service for features that have something to save. */
import { Download } from 'lucide-react'
import { currentTranslations, pair } from '../../l10n/l10n.ts'
import { settingsHints } from '../../settings/settings_door.ts'
import { mainMenu } from '../chrome/menus/main_menu.ts'
import { contextMenuParts } from '../pages/context_menu/context_menu.ts'
import { onWindowCommand } from '../pages/window_keys/window_keys.ts'
import { savingEntries } from './save_pressed.ts'
import { toggleDownloadManager } from './show_download_manager.tsx'

export { askToDownload } from './ask_to_download.tsx'
export { browserDownloadService, cookiesFor } from './download_service.ts'
export { formatDownloadSize, packageDownloadProgressText } from './download_sizes.ts'
export { downloadOffered } from './page_downloads.ts'
export { saveShownFile } from './save_shown_file.ts'
export { tellDownloadStarted } from './show_download_manager.tsx'

onWindowCommand('showDownloads', toggleDownloadManager)

contextMenuParts.add('downloads', savingEntries)
settingsHints.add('downloads', {
  searchWords: () => pair('下载 文件 保存位置', 'downloads, download folder, saved files'),
  text: () =>
    pair('下载的文件在主菜单的“下载”中。', 'Downloaded files are under Downloads, in the main menu.'),
})
mainMenu.add('downloads', () => ({
  title: currentTranslations().browser.menu.downloads,
  icon: Download,
  onSelected: toggleDownloadManager,
}))
