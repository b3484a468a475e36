import { Archive, CirclePlay, File, FileText, type LucideIcon, Package } from 'lucide-react'
import type { DownloadItem } from '../../../protocol/downloads.ts'
import type { Texts } from '../../l10n/l10n.ts'

export interface BrowserDownloadFileKind {
  readonly name: 'archive' | 'application' | 'media' | 'document' | 'other'
  readonly text: keyof Texts['browser']['downloadManager']['categories']
  readonly colour: string
  readonly icon: LucideIcon
}

export const downloadFileKinds: readonly BrowserDownloadFileKind[] = [
  { name: 'archive', text: 'archives', colour: '#478fec', icon: Archive },
  { name: 'application', text: 'applications', colour: '#f89a36', icon: Package },
  { name: 'media', text: 'media', colour: '#35be8a', icon: CirclePlay },
  { name: 'document', text: 'documents', colour: '#597fe7', icon: FileText },
  { name: 'other', text: 'other', colour: '#9a8bc3', icon: File },
]

type Classified = Pick<DownloadItem, 'fileName' | 'mimeType' | 'url'>

const applicationTypes =
  /^application\/(vnd\.android\.package-archive|x-chrome-extension|x-xpinstall|vnd\.harmonyos\.hap)$/
const archiveTypes = /^application\/(zip|x-7z-compressed|x-rar-compressed|gzip)$/
const endings = {
  application: /^\.(apk|apks|aab|hap|app|crx|xpi|ipa|dmg|exe|msi)$/,
  archive: /^\.(zip|rar|7z|tar|gz|bz2|xz|tgz)$/,
  media: /^\.(jpe?g|png|gif|webp|heic|svg|mp4|mov|mkv|mp3|m4a|wav|ogg|webm)$/,
  document: /^\.(pdf|txt|html?|docx?|xlsx?|pptx?|epub|md|csv)$/,
}

export function classifyDownloadFile(item: Classified): BrowserDownloadFileKind {
  const type = item.mimeType?.toLowerCase() ?? ''
  const ending = downloadFileExtension(item)
  const name = nameOfKind(type, ending)
  return downloadFileKinds.find((kind) => kind.name === name) as BrowserDownloadFileKind
}

function nameOfKind(type: string, ending: string): BrowserDownloadFileKind['name'] {
  if (applicationTypes.test(type) || endings.application.test(ending)) return 'application'
  if (endings.archive.test(ending) || archiveTypes.test(type)) return 'archive'
  if (/^(image|audio|video)\//.test(type) || endings.media.test(ending)) return 'media'
  return type.startsWith('text/') || endings.document.test(ending) ? 'document' : 'other'
}

/** With its dot, in small letters; empty when there is none. */
export function downloadFileExtension({ fileName, url }: Classified): string {
  const ending = endingOf(fileName)
  return /^\.[a-z\d]{1,8}$/.test(ending) ? ending : endingOf(URL.parse(url)?.pathname ?? '')
}

function endingOf(path: string): string {
  const name = path.slice(path.lastIndexOf('/') + 1)
  const dot = name.lastIndexOf('.')
  return dot > 0 ? name.slice(dot).toLowerCase() : ''
}
