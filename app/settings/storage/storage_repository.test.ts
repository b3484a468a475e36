import assert from 'node:assert/strict'
import { test } from 'node:test'
import '../../../tests/test_window.ts'

const { computeStorageUsage, totalBytes } = await import('./storage_repository.ts')

test('pictures count as pictures, and never for more than the database holds', () => {
  const usage = { databases: 100, favicons: 0, screenshots: 5, webData: 7, temporary: 0, logs: 0, other: 0 }
  const usageWith = (iconBytes1: bigint, iconBytes2: bigint, screenshotBytes: bigint) => {
    const computed = computeStorageUsage(
      { usage, engineCaches: 3 },
      { iconBytes1, iconBytes2, screenshotBytes },
    )
    const { databases, favicons, screenshots } = computed.categories
    return [databases, favicons, screenshots, totalBytes(computed), computed.clearableBytes]
  }
  assert.deepEqual(usageWith(10n, 20n, 30n), [40, 30, 35, 112, 68])
  assert.deepEqual(usageWith(90n, 20n, 30n), [0, 100, 5, 112, 108])
  assert.deepEqual(usageWith(0n, 60n, 2n ** 64n - 1n), [0, 60, 45, 112, 108])
})
