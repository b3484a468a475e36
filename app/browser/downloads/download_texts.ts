import type { DownloadFailure, DownloadItem } from '../../../protocol/downloads.ts'
import { currentTranslations, pair } from '../../l10n/l10n.ts'
import { formatDownloadSize } from './download_sizes.ts'

const texts = () => currentTranslations().browser.downloadManager

export function isActive({ state }: DownloadItem): boolean {
  return state === 'queued' || state === 'inProgress' || state === 'paused'
}

export function downloadSizeText({ receivedBytes, totalBytes = 0, state }: DownloadItem): string {
  if (totalBytes <= 0) return formatDownloadSize(receivedBytes)
  const total = formatDownloadSize(totalBytes)
  return state === 'completed' ? total : `${formatDownloadSize(receivedBytes)} / ${total}`
}

/** From 0 to 1; none when nobody knows. */
export function downloadProgressFraction({
  receivedBytes,
  totalBytes = 0,
  state,
}: DownloadItem): number | undefined {
  if (state === 'completed') return 1
  return totalBytes > 0 ? Math.min(Math.max(receivedBytes / totalBytes, 0), 1) : undefined
}

export function downloadPercentText(fraction: number | undefined): string {
  return fraction === undefined ? '--' : `${Math.round(fraction * 100)}%`
}

export function activeDownloadStatusText(item: DownloadItem): string {
  const size = downloadSizeText(item)
  const progress = downloadPercentText(downloadProgressFraction(item))
  const { activeStatus } = texts()
  if (item.state === 'queued') return activeStatus.queued({ size })
  if (item.state === 'inProgress') return activeStatus.inProgress({ progress, size })
  return item.state === 'paused' ? activeStatus.paused({ progress, size }) : size
}

/** Below the name of a download that has ended. */
export function endedDownloadText(item: DownloadItem): string {
  const size = downloadSizeText(item)
  return item.state === 'completed' ? size : `${texts().state[item.state]}  •  ${size}`
}

export function downloadHostLabel(url: string): string {
  return URL.parse(url)?.hostname.trim().replaceAll('www.', '') || url
}

export function downloadFailureText(failure: string | undefined): string | undefined {
  const known: Readonly<Record<DownloadFailure, string>> = {
    network: pair('网络中断', 'The connection was lost'),
    signInNeeded: pair('需要先在网页上登录', 'Sign in on its page first'),
    notFound: pair('服务器上已没有此文件', 'The server no longer has this file'),
    refused: pair('服务器拒绝了请求', 'The server refused'),
    untrustedCertificate: pair('服务器证书不受信任', 'The server’s certificate is not trusted'),
    diskFull: pair('磁盘空间不足', 'The disk is full'),
    folderMissing: pair('无法写入下载文件夹', 'The downloads folder can’t be written to'),
    onlyFromPage: pair('请从原网页重新下载', 'Start it again from its page'),
  }
  return known[failure as DownloadFailure]
}
