import assert from 'node:assert/strict'
import { test } from 'node:test'
import { formatByteSize } from './byte_size.ts'

test('a size has the largest unit that leaves a whole number before the point', () => {
  const sizes = [0, 999, 1000, 1_500, 1_000_000, 12_340_000_000, 5e15]
  assert.deepEqual(sizes.map(formatByteSize), [
    '0 B',
    '999 B',
    '1.0 KB',
    '1.5 KB',
    '1.0 MB',
    '12.3 GB',
    '5000.0 TB',
  ])
})
