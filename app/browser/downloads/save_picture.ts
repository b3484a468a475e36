import { Download, Image } from 'lucide-react'
import { chooseDownloadFileName } from '../../../protocol/download_name.ts'
import type { PressedPlace } from '../../../protocol/page_reports.ts'
import type { MenuEntry } from '../../design/menus/menu_entry.ts'
import { pair } from '../../l10n/l10n.ts'
import { isWebAddress } from '../../platform/link_checks.ts'
import type { BrowserTabRuntime } from '../tabs/browser_tab.ts'
import { copyPicture } from './copy_picture.ts'
import { browserDownloadService } from './download_service.ts'
import { referrerFor, tellCreated } from './page_downloads.ts'

/** Any other picture has the engine's menu; one that is a link has ours, which would leave no way to copy or keep it. */
export function pictureEntries(tab: BrowserTabRuntime, { picture }: PressedPlace): readonly MenuEntry[] {
  if (!isWebAddress(picture)) return []
  return [
    {
      id: 'browser-picture-context-copy',
      title: pair('拷贝图片', 'Copy Image'),
      icon: Image,
      onSelected: () => copyPicture(tab, picture),
    },
    {
      id: 'browser-picture-context-save',
      title: pair('存储图片', 'Save Image'),
      icon: Download,
      onSelected: () => savePicture(tab, picture),
    },
  ]
}

async function savePicture(tab: BrowserTabRuntime, url: string): Promise<void> {
  const referrer = referrerFor(url, tab.page?.getUrl())
  const created = await browserDownloadService.createDownload({
    url,
    fileName: chooseDownloadFileName({ url, contentLength: -1 }) || 'image',
    headers: referrer ? [{ name: 'Referer', value: referrer }] : [],
    isPrivate: tab.isPrivate,
  })
  tellCreated(created)
}
