import assert from 'node:assert/strict'
import { test } from 'node:test'
import { glassModalStack } from '../overlays/overlay_stack.ts'
import { PageHistory, pageHistory } from './page_history.ts'
import { pushPage } from './pages.ts'

const closeTopPage = () => {
  glassModalStack.handleBack()
  return new Promise(setImmediate)
}

test('the log tells which pages came and which one was seen again', async () => {
  void pushPage(() => 'before the log')
  await closeTopPage()
  pageHistory.start()
  void pushPage(() => 'settings')
  void pushPage(() => 'storage')
  await closeTopPage()
  await closeTopPage()
  const steps = pageHistory.entries.map(({ action, page }) => [action, page].filter(Boolean).join(' '))
  assert.deepEqual(steps, ['push root', 'push', 'push', 'pop_to', 'pop_to root'])
})

test('the log keeps the latest 30 steps', () => {
  const history = new PageHistory()
  history.start()
  for (let step = 0; step < 30; step++) history.record('push', { isRoot: false })
  assert.deepEqual([history.entries.length, history.entries[0]?.page], [30, undefined])
})
