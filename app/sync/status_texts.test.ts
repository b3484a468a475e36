import assert from 'node:assert/strict'
import { test } from 'node:test'
import { SyncError } from '../../protocol/errors.ts'
import '../../tests/test_window.ts'
import type { SyncStatus } from './service/sync_status.ts'

const { setAppLocale } = await import('../l10n/l10n.ts')
const { startingProgress } = await import('./service/sync_progress.ts')
const { statusDescription, statusLabel, statusLine } = await import('./status_texts.ts')
await setAppLocale('en')

const ann = { isSignedIn: true, vault: 'present' } as const
const nobody = { isSignedIn: false, vault: 'loading' } as const
const lastSyncedAt = new Date(2026, 2, 7, 9, 5)
const uploading = {
  ...startingProgress,
  ...{ phase: 'uploading', uploadFramesDone: 3, uploadFramesTotal: 4, overallProgress: 0.999 },
}

test('the screens say how the sync stands, and what there is to do', () => {
  const cases: readonly (readonly [
    Partial<SyncStatus>,
    Parameters<typeof statusDescription>[1],
    string,
    string,
  ])[] = [
    [{ state: 'off', enabled: false }, nobody, 'Signed Out', 'Sign in to enable encrypted cloud sync.'],
    [{ state: 'off', enabled: false }, { ...ann, vault: 'loading' }, 'Off', 'Checking your sync PIN.'],
    [
      { state: 'off', enabled: false },
      { ...ann, vault: 'absent' },
      ...(['Off', 'Set a 6-digit PIN when enabling cloud sync for the first time.'] as const),
    ],
    [{ state: 'pausedAuth' }, ann, 'Signed Out', 'Sign in to enable encrypted cloud sync.'],
    [{ state: 'synced', lastSyncedAt }, ann, 'Synced', 'Last synced 03-07 09:05'],
    [{ state: 'synced' }, ann, 'Synced', 'All data is up to date.'],
    [
      { state: 'syncing', progress: uploading },
      ann,
      ...(['Syncing · about 99%', 'Uploading encrypted frames 3/4 · overall about 99%.'] as const),
    ],
    [
      { state: 'failed', error: SyncError.of.vaultLocked() },
      ann,
      'Failed',
      'Enter your sync PIN to continue syncing',
    ],
  ]
  for (const [status, account, label, description] of cases) {
    const whole = { state: 'off', enabled: true, ...status } as const
    assert.deepEqual([statusLabel(whole, account), statusDescription(whole, account)], [label, description])
  }
})

test('the time of the last success is never taken for that of a failure, nor for one of today', () => {
  const now = new Date()
  const today = new Date(now.getFullYear(), now.getMonth(), now.getDate(), 9, 5)
  const cases = [
    ['synced', today, 'Synced · 9:05 AM'],
    ['synced', lastSyncedAt, 'Synced · 03-07 09:05'],
    ['failed', today, 'Failed · Last synced 9:05 AM'],
    ['failed', undefined, 'Failed'],
  ] as const
  for (const [state, lastSyncedAt, expected] of cases) {
    const line = statusLine({ state, lastSyncedAt, enabled: true }, ann)
    assert.equal(line.replace('\u202f', ' '), expected)
  }
})
