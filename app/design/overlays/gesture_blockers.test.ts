import assert from 'node:assert/strict'
import { test } from 'node:test'
import { store } from '../../platform/store.ts'
import { GestureBlockerRegistry } from './gesture_blockers.ts'

test('the strongest blocked layer counts, and listeners hear only changes', () => {
  const blockers = new GestureBlockerRegistry()
  const heard: unknown[] = []
  store.sub(blockers.blockedLayerProvider, () => heard.push(store.get(blockers.blockedLayerProvider)))
  const [menu, page] = [{}, {}]
  blockers.setBlocking(page, true, 'pageRoute')
  blockers.setBlocking(menu, true)
  blockers.setBlocking(menu, true)
  blockers.setBlocking(menu, true, 'content')
  blockers.setBlocking(page, false)
  blockers.setBlocking(menu, false)
  assert.deepEqual(heard, ['pageRoute', 'overlay', 'pageRoute', 'content', undefined])
})

test('gestures are free once the last of several movements has ended, however it ended', async () => {
  const blockers = new GestureBlockerRegistry()
  const [first, second] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()]
  blockers.blockDuring(first.promise, 'pageRoute')
  blockers.blockDuring(second.promise, 'pageRoute')
  first.resolve()
  await first.promise
  assert.equal(store.get(blockers.blockedLayerProvider), 'pageRoute')
  second.reject(new Error('gone'))
  await second.promise.catch(() => {})
  assert.equal(store.get(blockers.blockedLayerProvider), undefined)
})
