import type { DownloadItem, DownloadKind } from './downloads.ts'

export type Classified = Pick<DownloadItem, 'fileName' | 'mimeType' | 'url'>

const applicationTypes =
  /^application\/(vnd\.android\.package-archive|x-chrome-extension|x-xpinstall|vnd\.harmonyos\.hap)$/
const archiveTypes = /^application\/(zip|x-7z-compressed|x-rar-compressed|gzip)$/
const endings = {
  application: /^\.(apk|apks|aab|hap|app|crx|xpi|ipa|dmg|exe|msi)$/,
  archive: /^\.(zip|rar|7z|tar|gz|bz2|xz|tgz)$/,
  picture: /^\.(jpe?g|png|gif|webp|heic|svg)$/,
  recording: /^\.(mp4|mov|mkv|mp3|m4a|wav|ogg|webm)$/,
  document: /^\.(pdf|txt|html?|docx?|xlsx?|pptx?|epub|md|csv)$/,
}

/** By what its server has called it, and by its ending. */
export function kindOfDownload(file: Classified): DownloadKind {
  return nameOfKind(file.mimeType?.toLowerCase() ?? '', downloadFileExtension(file))
}

function nameOfKind(type: string, ending: string): DownloadKind {
  if (applicationTypes.test(type) || endings.application.test(ending)) return 'application'
  if (endings.archive.test(ending) || archiveTypes.test(type)) return 'archive'
  const isMedia = endings.picture.test(ending) || endings.recording.test(ending)
  if (/^(image|audio|video)\//.test(type) || isMedia) return 'media'
  return type.startsWith('text/') || endings.document.test(ending) ? 'document' : 'other'
}

/** Of the media, what is looked at and not played. */
export function isPicture(file: Classified): boolean {
  const [family = ''] = /^(image|audio|video)/.exec(file.mimeType?.toLowerCase() ?? '') ?? []
  return family === '' ? endings.picture.test(downloadFileExtension(file)) : family === 'image'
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
