import { describeAccountError } from '../account/account_errors.ts'
import { dateFormat } from '../l10n/date_format.ts'
import { appLocaleProvider, currentTranslations } from '../l10n/l10n.ts'
import { store } from '../platform/store.ts'
import type { SyncProgress } from './service/sync_progress.ts'
import type { SyncStatus } from './service/sync_status.ts'

interface Account {
  readonly isSignedIn: boolean
  /** Whether a PIN was set for the account, as far as it is known. */
  readonly vault: 'loading' | 'present' | 'absent' | 'unknown'
}

/** How things stand, in a word or two. */
export function statusLabel(
  { state, progress }: SyncStatus,
  { isSignedIn }: Pick<Account, 'isSignedIn'>,
): string {
  const texts = currentTranslations().browser.cloudSync.status
  switch (state) {
    case 'syncing':
      return progress ? texts.syncingProgress({ percent: percentOf(progress) }) : texts.syncing
    case 'needsSetup':
      return texts.settingUp
    case 'pausedAuth':
      return texts.signedOut
    case 'off':
      return isSignedIn ? texts.off : texts.signedOut
    default:
      return texts[state]
  }
}

/** With the time of the last run that has ended well. */
export function statusLine(status: SyncStatus, account: Pick<Account, 'isSignedIn'>): string {
  const label = statusLabel(status, account)
  const { state, lastSyncedAt } = status
  if (!lastSyncedAt) return label
  const isToday = lastSyncedAt.toDateString() === new Date().toDateString()
  const timeOfDay = dateFormat(store.get(appLocaleProvider), { timeStyle: 'short' })
  const time = isToday ? timeOfDay.format(lastSyncedAt) : shortTime(lastSyncedAt)
  // Next to "Failed", the time alone would say when that was.
  const { lastSyncedAt: inWords } = currentTranslations().browser.cloudSync.description
  return `${label} · ${state === 'synced' ? time : inWords({ time })}`
}

/** The same in a sentence, which says what to do where something is to be done. */
export function statusDescription(status: SyncStatus, { isSignedIn, vault }: Account): string {
  const texts = currentTranslations().browser.cloudSync.description
  const { state, error, lastSyncedAt, progress } = status
  if (error !== undefined) return describeAccountError(error)
  if (state === 'pausedAuth') return texts.signedOut
  if (isSignedIn && vault === 'loading') return texts.checkingVault
  if (isSignedIn && vault === 'absent') return texts.noPin
  if (state === 'synced' && lastSyncedAt) return texts.lastSyncedAt({ time: shortTime(lastSyncedAt) })
  if (!isSignedIn) return texts.signedOut
  if (state === 'syncing' && progress) return progressText(progress)
  return state === 'needsSetup' ? texts.noPin : texts[state]
}

function progressText(progress: SyncProgress): string {
  const texts = currentTranslations().browser.cloudSync.progress
  const { phase, uploadFramesDone: completed, uploadFramesTotal: total } = progress
  if (phase === 'uploading' && total > 0) {
    return texts.uploadingFrames({ completed, total, percent: percentOf(progress) })
  }
  if (phase === 'pulling' || phase === 'checkpointing' || phase === 'finalizing') return texts[phase]
  return phase === 'vacuuming' ? texts.finalizing : texts.preparing
}

function percentOf({ overallProgress }: SyncProgress): number {
  return Math.floor(overallProgress * 100)
}

/** `03-07 09:05`. */
function shortTime(time: Date): string {
  const two = (number: number) => String(number).padStart(2, '0')
  return `${two(time.getMonth() + 1)}-${two(time.getDate())} ${two(time.getHours())}:${two(time.getMinutes())}`
}
