import { Archive, CirclePlay, File, FileText, Image, type LucideIcon, Package } from 'lucide-react'
import { type Classified, isPicture, kindOfDownload } from '../../../protocol/download_kind.ts'
import type { DownloadKind } from '../../../protocol/downloads.ts'
import type { Texts } from '../../l10n/l10n.ts'

export interface BrowserDownloadFileKind {
  readonly name: DownloadKind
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

export function classifyDownloadFile(file: Classified): BrowserDownloadFileKind {
  const name = kindOfDownload(file)
  const kind = downloadFileKinds.find((each) => each.name === name) as BrowserDownloadFileKind
  return name === 'media' && isPicture(file) ? { ...kind, icon: Image } : kind
}
