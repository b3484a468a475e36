/** Files that pages give: the question, the list, and a service for features that have something to save. */
import { Download } from 'lucide-react'
import { currentTranslations } from '../../l10n/l10n.ts'
import { mainMenu } from '../chrome/menus/main_menu.ts'
import { contextMenuParts } from '../pages/context_menu/context_menu.ts'
import { onWindowCommand } from '../pages/window_keys/window_keys.ts'
import { pictureEntries } from './save_picture.ts'
import { toggleDownloadManager } from './show_download_manager.tsx'

export { askToDownload } from './ask_to_download.tsx'
export { browserDownloadService, cookiesFor } from './download_service.ts'
export { formatDownloadSize, packageDownloadProgressText } from './download_sizes.ts'
export { downloadOffered } from './page_downloads.ts'
export { tellDownloadStarted } from './show_download_manager.tsx'

onWindowCommand('showDownloads', toggleDownloadManager)

contextMenuParts.add('downloads', pictureEntries)
mainMenu.add('downloads', () => ({
  title: currentTranslations().browser.menu.downloads,
  icon: Download,
  onSelected: toggleDownloadManager,
}))
