import assert from 'node:assert/strict'
import { test } from 'node:test'
import { createAcquisitionSession, reportAcquisitionSource } from '../../protocol/acquisition.ts'
import {
  type ActivityCaptureInput,
  type ActivityReport,
  openActivityCollector,
  recordActivity,
} from '../../protocol/activity.ts'
import { Handle } from '../../protocol/wire/wire.ts'
import { testCore } from '../runtime/test_core.ts'

const seen: ActivityCaptureInput = {
  deviceFactsRead: true,
  platform: 'android',
  surface: 'main',
  appVersion: '1.2.3',
  appBuild: '',
  deviceManufacturer: undefined,
  deviceModel: undefined,
  deviceModelName: undefined,
  osVersion: '7',
  authMode: 'anonymousAtObservation',
  accountId: undefined,
  authContextId: undefined,
}

test('however often the person comes back, an hour of use is one report; each has an id of its own', async () => {
  const reports: ActivityReport[] = []
  const { open, call } = testCore(undefined, { report: (report) => reports.push(report) })
  await open()
  const collector = await call(openActivityCollector, { directory: '/', environment: 'production' })
  const stamp = Handle.standing('ActivityCaptureStamp')
  for (const surface of ['main', 'main', 'customTab', 'main'] as const)
    await call(recordActivity, { collector, input: { ...seen, surface }, stamp })
  const session = await call(createAcquisitionSession)
  await call(reportAcquisitionSource, { session, source: 'friendReferral', installationId: 'x' })
  assert.deepEqual(
    reports.map(({ kind, surface, source }) => [kind, surface ?? source]),
    [
      ['observation', 'main'],
      ['observation', 'customTab'],
      ['source', 'friend_referral'],
    ],
  )
  assert.equal(new Set(reports.map(({ id }) => id)).size, 3)
  assert.equal(reports[0]?.platform, process.platform)
})
