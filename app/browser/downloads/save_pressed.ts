import { ClipboardCopy, CopyPlus, Download, Image } from 'lucide-react'
import { chooseDownloadFileName } from '../../../protocol/download_name.ts'
import type { PressedPlace } from '../../../protocol/page_reports.ts'
import type { DownloadStartRequest } from '../../../protocol/web_view/web_view.ts'
import type { MenuEntry } from '../../design/menus/menu_entry.ts'
import { pair } from '../../l10n/l10n.ts'
import { isWebAddress } from '../../platform/link_checks.ts'
import { openBeside } from '../pages/context_menu/link_entries.ts'
import type { BrowserTabRuntime } from '../tabs/browser_tab.ts'
import { tabPageAnswers } from '../tabs/page_services.ts'
import { copyPicture } from './copy_picture.ts'
import { browserDownloadService } from './download_service.ts'
import { downloadOffered, referrerFor, tellCreated } from './page_downloads.ts'

/** What can be kept of a link, and of a picture in it. */
export function savingEntries(tab: BrowserTabRuntime, place: PressedPlace): readonly MenuEntry[] {
  return [...linkEntries(tab, place), ...pictureEntries(tab, place)]
}

function linkEntries(tab: BrowserTabRuntime, { extra: url }: PressedPlace): readonly MenuEntry[] {
  if (!isWebAddress(url)) return []
  return [
    {
      id: 'browser-link-context-save',
      title: pair('下载链接的文件', 'Download Linked File'),
      icon: Download,
      onSelected: () => saveLink(tab, url),
    },
  ]
}

/** Any other picture has the engine's menu; one that is a link has ours, which would leave no way to it. */
function pictureEntries(tab: BrowserTabRuntime, { picture }: PressedPlace): readonly MenuEntry[] {
  if (!isWebAddress(picture)) return []
  return [
    {
      id: 'browser-picture-context-open',
      title: pair('在新标签页打开图片', 'Open Image in New Tab'),
      icon: CopyPlus,
      onSelected: () => openBeside(tab, picture, true),
    },
    {
      id: 'browser-picture-context-address',
      title: pair('复制图片地址', 'Copy Image Address'),
      icon: ClipboardCopy,
      onSelected: () => navigator.clipboard.writeText(picture),
    },
    {
      id: 'browser-picture-context-copy',
      title: pair('复制图片', 'Copy Image'),
      icon: Image,
      onSelected: () => copyPicture(tab, picture),
    },
    {
      id: 'browser-picture-context-save',
      title: pair('保存图片', 'Save Image'),
      icon: Download,
      onSelected: () => saveFrom(tab, { url: picture, contentLength: -1, mimeType: 'image/*' }, 'image'),
    },
  ]
}

/** Those whose files the engine is about to bring. Another tab still asks about the same one. */
const wantedLinks = new WeakMap<BrowserTabRuntime, Set<string>>()

async function saveLink(tab: BrowserTabRuntime, url: string): Promise<void> {
  const isOfPage = URL.parse(tab.page?.getUrl() ?? '')?.origin === URL.parse(url)?.origin
  // What lies with another site, the engine would show instead.
  await (isOfPage ? saveAsPage(tab, url) : saveFrom(tab, { url, contentLength: -1, mimeType: '*/*' }, 'file'))
}

/** With the page's own sign-ins. */
export async function saveAsPage(tab: BrowserTabRuntime, url: string): Promise<void> {
  wantedLinks.getOrInsertComputed(tab, () => new Set()).add(url)
  await tab.page?.askPage('saveLink', url)
}

tabPageAnswers.add('wantedFiles', (tab) => ({
  async onDownloadStartRequest(page, request, file) {
    const isWanted = wantedLinks.get(tab)?.delete(request.url) || file.isFromViewer
    if (!isWanted) return undefined
    await downloadOffered(request, file, { pageUrl: page.getUrl(), isPrivate: tab.isPrivate })
    return { handled: true }
  },
}))

export async function saveFrom(
  tab: BrowserTabRuntime,
  request: DownloadStartRequest,
  namelessAs: string,
): Promise<void> {
  const { url, mimeType } = request
  const referrer = referrerFor(url, tab.page?.getUrl())
  const created = await browserDownloadService.createDownload({
    url,
    fileName: chooseDownloadFileName(request) || namelessAs,
    mimeType,
    headers: referrer ? [{ name: 'Referer', value: referrer }] : [],
    isPrivate: tab.isPrivate,
  })
  tellCreated(created)
}
