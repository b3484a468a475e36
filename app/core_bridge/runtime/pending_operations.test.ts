import assert from 'node:assert/strict'
import { test } from 'node:test'
import { PendingOperationTracker } from './pending_operations.ts'

test('an owner waits for everything, hears of the first failure and of none twice', async () => {
  const parent = new PendingOperationTracker()
  const tab = new PendingOperationTracker(parent)
  const load = Promise.withResolvers<void>()
  tab.track(load.promise, { label: 'load' })
  tab.track(load.promise, { label: 'sample', blocking: false })
  assert.deepEqual([tab.hasBlockingPending, tab.pendingLabels, parent.pendingLabels], [true, 'load', 'load'])

  let isSettled = false
  const settled = tab.settle().finally(() => {
    isSettled = true
  })
  settled.catch(() => {})
  const save = Promise.withResolvers<void>()
  tab.track(save.promise).catch(() => {})
  load.resolve()
  await load.promise
  assert.equal(isSettled, false)
  save.reject(new Error('first'))
  await assert.rejects(settled, { message: 'first' })

  tab.track(Promise.reject(new Error('second'))).catch(() => {})
  await assert.rejects(parent.settle(), { message: 'first' })
  await assert.rejects(tab.settle(), { message: 'second' })
  await tab.settle()
  assert.deepEqual([tab.hasBlockingPending, tab.pendingLabels], [false, ''])
})
