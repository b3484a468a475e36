import {
  FolderOpen,
  type LucideIcon,
  Pause,
  Play,
  RotateCw,
  SquareArrowOutUpRight,
  Trash2,
  X,
} from 'lucide-react'
import { downloadedFiles } from '../../../protocol/downloaded_files.ts'
import type { DownloadItem, DownloadRecord, DownloadState } from '../../../protocol/downloads.ts'
import type { OperationResult } from '../../core_bridge/runtime/repository_support.ts'
import type { MenuEntry } from '../../design/menus/menu_entry.ts'
import { showFailureToast } from '../../design/overlays/toasts.ts'
import { describeErrorForUser } from '../../l10n/error_messages.ts'
import { currentTranslations, type Texts } from '../../l10n/l10n.ts'
import { callHost } from '../../platform/host_channels.ts'
import { changeDownload } from './download_list.ts'
import { browserDownloadService as service } from './download_service.ts'
import { downloadFailureText } from './download_texts.ts'
import { fileOpeners } from './file_openers.ts'
import { watchDownload } from './watch_downloads.ts'

type Action = 'pause' | 'resume' | 'retry' | 'cancel' | 'open' | 'share' | 'delete'

const texts = () => currentTranslations().browser.downloadManager

const look: Readonly<
  Record<Action, readonly [icon: LucideIcon, text: keyof Texts['browser']['downloadManager']['actions']]>
> = {
  pause: [Pause, 'pause'],
  resume: [Play, 'resume'],
  retry: [RotateCw, 'retry'],
  cancel: [X, 'cancel'],
  open: [SquareArrowOutUpRight, 'open'],
  // A desktop has nowhere to share a file to, but knows where it is.
  share: [FolderOpen, 'reveal'],
  delete: [Trash2, 'delete'],
}

const offered: Readonly<Record<DownloadState, readonly Action[]>> = {
  queued: ['cancel'],
  inProgress: ['pause', 'cancel'],
  paused: ['resume', 'cancel'],
  completed: ['open', 'share', 'delete'],
  failed: ['retry', 'delete'],
  canceled: ['retry', 'delete'],
}

interface DownloadItemAction {
  readonly name: Action
  readonly label: string
  readonly icon: LucideIcon
  readonly run: () => Promise<void>
}

/** What can be done with a download now. What only its page could give again can't be paused. */
export function actionsOf(item: DownloadItem): readonly DownloadItemAction[] {
  return offered[item.state]
    .filter((name) => name !== 'pause' || item.isRepeatable)
    .map((name) => {
      const [icon, text] = look[name]
      return { name, icon, label: texts().actions[text], run: () => runDownloadItemAction(item, name) }
    })
}

export function menuOf(item: DownloadItem): readonly MenuEntry[] {
  return actionsOf(item).map(({ name, label, icon, run }) => ({
    id: `browser-download-action-${name}-${item.id}`,
    title: label,
    icon,
    destructive: name === 'delete' || name === 'cancel',
    onSelected: run,
  }))
}

/** Only what has not worked is told; the list shows the rest. */
export async function runDownloadItemAction(item: DownloadItem, action: Action): Promise<void> {
  switch (action) {
    case 'open':
    case 'share':
      return showFile(item, action)
    case 'pause':
      return tell(service.pauseDownload(item.id))
    case 'cancel':
      return tell(service.cancelDownload(item.id))
    case 'resume':
      return tell(watched(service.resumeDownload(item)))
    case 'retry':
      if (!item.isRepeatable) return void showFailureToast(downloadFailureText('onlyFromPage') ?? '')
      return tell(watched(service.retryDownload(item)))
    case 'delete':
      return tell(service.deleteDownloadRecord(item.id), texts().errors.deleteRecordFailed)
  }
}

/** Nobody stays at the list until it is done. */
async function watched(change: Promise<OperationResult<DownloadRecord>>) {
  const result = await change
  if (result.outcome === 'success') watchDownload(result.value.id)
  return result
}

async function tell(change: Promise<OperationResult<unknown>>, message?: string): Promise<void> {
  const result = await changeDownload(change)
  if (result.outcome === 'failure') showFailureToast(message ?? describeErrorForUser(result.error))
}

async function showFile({ localPath }: DownloadItem, action: 'open' | 'share'): Promise<void> {
  const { errors } = texts()
  const path = localPath?.trim()
  if (!path) return void showFailureToast(errors.missingLocalFile)
  const [, opener] = fileOpeners.entries().find(([, { takes }]) => takes(path)) ?? []
  const openHere = action === 'open' ? opener : undefined
  if (openHere && !openHere.isSpare) return openHere.open(path)
  const method = action === 'open' ? downloadedFiles.open : downloadedFiles.showInFolder
  try {
    if (await callHost(method, { path })) return
    if (openHere) return await openHere.open(path)
    showFailureToast(action === 'open' ? errors.openFileFailed : errors.revealFileFailed)
  } catch {
    showFailureToast(errors.missingLocalFile)
  }
}
