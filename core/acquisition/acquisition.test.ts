import assert from 'node:assert/strict'
import { test } from 'node:test'
import * as calls from '../../protocol/acquisition.ts'
import { testCore } from '../runtime/test_core.ts'

test('the answer of the first run stays until there is another one, which is reported anew', async () => {
  const { call, open, folder } = testCore()
  await open()
  const store = await call(calls.openInstallationIdentity, { directory: folder })
  const run = async (action: calls.AcquisitionAction, source?: string) => {
    const state = await call(calls.runAcquisitionAction, { store, storedFile: undefined, action, source })
    return [state.selectedSource, state.reported, state.bound]
  }

  assert.deepEqual(await run('load'), [undefined, false, false])
  assert.deepEqual(await run('select', 'friend_referral'), ['friend_referral', false, false])
  await run('markReported')
  assert.deepEqual(await run('markBound'), ['friend_referral', true, true])
  assert.deepEqual(await run('select', 'bilibili'), ['bilibili', false, false])
  assert.deepEqual(await run('select', 'Bilibili'), [undefined, false, false])
})
