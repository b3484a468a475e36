import assert from 'node:assert/strict'
import { test } from 'node:test'
import { store } from '../../platform/store.ts'
import { followSoftKeyboard, onSoftKeyboardClosed, softKeyboardHeightProvider } from './soft_keyboard.ts'

test('only a keyboard that goes away again ends the typing', () => {
  const viewport = Object.assign(new EventTarget(), { height: 900, offsetTop: 0, scale: 1 })
  const root = { style: { setProperty() {} } }
  Object.assign(globalThis, {
    visualViewport: viewport,
    innerHeight: 900,
    document: { documentElement: root },
  })
  followSoftKeyboard()
  let closings = 0
  onSoftKeyboardClosed(() => closings++)

  const seen = [
    { height: 600 },
    { height: 560 },
    { height: 450, scale: 2 },
    { height: 560, scale: 1 },
    { height: 900 },
    { height: 899.6 },
  ].map((change) => {
    Object.assign(viewport, change)
    viewport.dispatchEvent(new Event('resize'))
    return [store.get(softKeyboardHeightProvider), closings]
  })
  assert.deepEqual(seen, [
    [300, 0],
    [340, 0],
    [0, 1],
    [340, 1],
    [0, 2],
    [0, 2],
  ])
})
