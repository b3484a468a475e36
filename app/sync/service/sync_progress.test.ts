import assert from 'node:assert/strict'
import { test } from 'node:test'
import '../../../tests/test_window.ts'

const { setAppLocale } = await import('../../l10n/l10n.ts')
const { readProgress, readRunResult, SyncProgressTracker } = await import('./sync_progress.ts')
await setAppLocale('en')

const said = (members: object) => readProgress(JSON.stringify(members))

test('what the core does not say counts as nothing, and what it says wrong is refused', () => {
  const { phase, uploadFramesTotal, isCheckpoint } = said({ upload_frames_total: 'many' })
  assert.deepEqual([phase, uploadFramesTotal, isCheckpoint], ['idle', 0, false])
  assert.throws(() => readProgress('[]'), /Could not read sync progress/)
  assert.throws(() => said({ phase: 3 }))

  const frames = { frames: 1, wire_bytes: 2 }
  const result = (changes: object) => () =>
    readRunResult(JSON.stringify({ upload: frames, download: frames, applied_cells: 3, ...changes }))
  assert.equal(result({})().appliedCells, 3)
  assert.throws(result({ applied_cells: -1 }), /Invalid sync counter: applied_cells/)
  assert.throws(result({ upload: { frames: '1' } }), /Invalid sync counter: frames/)
  assert.throws(result({ download: undefined }), /Could not read the sync result/)
})

test('the figure of a run follows its phases, never falls and never is whole', () => {
  const tracker = new SyncProgressTracker()
  const steps: readonly (readonly [members: object, atMs: number, overall: number])[] = [
    [{ phase: 'pulling' }, 0, 0.05],
    [{ phase: 'pulling', download_wire_bytes: 524_288 }, 0, 0.25],
    [{ phase: 'uploading', upload_frames_done: 3, upload_frames_total: 4 }, 0, 0.8],
    [{ phase: 'applying' }, 0, 0.8],
    [{ phase: 'uploading' }, 1000, 0.8],
    [{ phase: 'uploading' }, 17_000, 0.5 + 0.4 * (1 - Math.exp(-2))],
    [{ phase: 'finalizing' }, 20_000, 0.9],
    [{ phase: 'finalizing' }, 2_000_000, 0.99],
  ]
  for (const [members, atMs, overall] of steps) {
    assert.equal(tracker.update(said(members), atMs).overallProgress.toFixed(6), overall.toFixed(6))
  }
})
