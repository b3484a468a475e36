import { extensionApi } from '../../../protocol/extension_api.ts'
import type { WebExtensionIssue } from '../../../protocol/extensions.ts'
import { pair } from '../../l10n/l10n.ts'
import { wordsOf } from '../look/access_words.ts'

/** What an extension that has such a right does all the time, or not at all. Others may never use theirs. */
const missedAtOnce: ReadonlySet<string> = new Set([
  'browsingData',
  'contentSettings',
  'debugger',
  'desktopCapture',
  'identity',
  'management',
  'nativeMessaging',
  'pageCapture',
  'privacy',
  'proxy',
  'readingList',
  'search',
  'sessions',
  'tabCapture',
  'userScripts',
  'webRequest',
])

/** Chinese and English, for calls in families that are there otherwise. What has no words here nobody notices. */
const calls: Readonly<Record<string, readonly [string, string]>> = {
  'downloads.cancel': ['取消下载', 'Cancel downloads'],
  'downloads.erase': ['清理下载记录', 'Clear your list of downloads'],
  'downloads.open': ['打开下载的文件', 'Open downloaded files'],
  'downloads.pause': ['暂停下载', 'Pause downloads'],
  'downloads.removeFile': ['删除下载的文件', 'Delete downloaded files'],
  'downloads.show': ['显示下载的文件所在位置', 'Show where downloaded files lie'],
  'pages.top': ['完整显示它自己的页面', 'Show all of its own pages'],
  'tabs.captureVisibleTab': ['截取网页图片', 'Take pictures of pages'],
  'tabs.discard': ['让标签页休眠', 'Put tabs to sleep'],
  'tabs.duplicate': ['复制标签页', 'Duplicate tabs'],
  'tabs.getZoom': ['缩放网页', 'Zoom pages'],
  'tabs.highlight': ['同时选择多个标签页', 'Select several tabs'],
  'tabs.setZoom': ['缩放网页', 'Zoom pages'],
  webNavigation: ['在你打开网页时自动察觉', 'Notice by itself that you open a page'],
  'webNavigation.getAllFrames': ['同时在网页的所有框架中工作', 'Work in all frames of a page at once'],
}

/** What a person misses where that can't be used. Nothing when they would not notice. */
export function missedFeature({ relatedApi = '' }: WebExtensionIssue): string | undefined {
  const [namespace = '', call] = relatedApi.split('.')
  const isCallOfMissingFamily = call !== undefined && !(namespace in extensionApi)
  const words =
    calls[relatedApi] ??
    // Parts of the manifest have no right of their own.
    wordsOf(missedAtOnce.has(relatedApi) || /_|^omnibox$/.test(namespace) ? relatedApi : '') ??
    wordsOf(isCallOfMissingFamily ? namespace : '')
  if (!words) return undefined
  const [chinese, english] = words
  return pair(
    `在这里无法${chinese}。`,
    `It can't ${english.charAt(0).toLowerCase()}${english.slice(1)} here.`,
  )
}
