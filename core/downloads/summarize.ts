import { kindOfDownload } from '../../protocol/download_kind.ts'
import { DownloadKind } from '../../protocol/downloads.ts'
import { findDownloads } from '../../protocol/find_downloads.ts'
import { activeStates, type DownloadOutline, timeOf } from './download_records.ts'

export const kindOf = ({ mimeType, ...file }: DownloadOutline) =>
  kindOfDownload({ ...file, mimeType: mimeType ?? undefined })

const isCompleted = ({ state }: DownloadOutline) => state === 'completed'

export function summarize(downloads: readonly DownloadOutline[], words: string) {
  const ofKinds = Map.groupBy(downloads, kindOf)
  let newest: DownloadOutline | undefined
  for (const download of downloads.filter(isCompleted)) {
    if (!newest || timeOf(download) >= timeOf(newest)) newest = download
  }
  return {
    kinds: DownloadKind.members.map((kind) => {
      const ofKind = ofKinds.get(kind) ?? []
      const bytes = ofKind.filter(isCompleted).reduce((sum, { receivedBytes }) => sum + receivedBytes, 0)
      return { kind, count: findDownloads(ofKind, words).length, bytes }
    }),
    newestId: newest?.id,
    hasEnded: downloads.some(({ state }) => !activeStates.includes(state)),
  }
}
