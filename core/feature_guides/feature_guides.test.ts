import assert from 'node:assert/strict'
import { test } from 'node:test'
import * as calls from '../../protocol/feature_guides.ts'
import { testCore } from '../runtime/test_core.ts'

test('a guide is seen once for good, and one without a key is none', async () => {
  const { call, open } = testCore()
  await open()
  const guides = await call(calls.createBrowserFeatureGuides)
  const read = async () => (await call(calls.getSeenFeatureGuides, { guides })).map(({ guideId }) => guideId)
  assert.deepEqual(await read(), [])
  await call(calls.markFeatureGuideSeen, { guides, guideKey: 'browser_menu' })
  await call(calls.markFeatureGuideSeen, { guides, guideKey: 'browser_menu' })
  assert.deepEqual(await read(), ['browser_menu'])
  await assert.rejects(call(calls.markFeatureGuideSeen, { guides, guideKey: ' ' }), /without a key/)
})
