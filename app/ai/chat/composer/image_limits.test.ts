import assert from 'node:assert/strict'
import { test } from 'node:test'
import { en } from '../../../l10n/en.ts'
import { brokenImageLimit } from './image_limits.ts'

test('images that are too many, too large or too much together are refused with the limit', () => {
  const limits = { maxCount: 4, maxFileBytes: 5_000_000, maxTotalBytes: 10_485_760 }
  const refusal = (...sizes: number[]) => brokenImageLimit(limits, sizes, en.conversation as never)
  assert.deepEqual(
    [refusal(5_000_000, 5_000_000, 485_760), refusal(1, 1, 1, 1, 1), refusal(5_000_001)],
    [undefined, 'Attach up to 4 images per message', 'Each image must be at most 4 MB'],
  )
  assert.equal(refusal(5_000_000, 5_000_000, 485_761), 'Images must total at most 10 MB')
})
