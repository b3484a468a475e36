import assert from 'node:assert/strict'
import { type TestContext, test } from 'node:test'
import { atom } from 'jotai'
import { store } from '../../platform/store.ts'
import { EditedSetting, storeEdits } from './setting_edits.ts'

/** A setting whose writes end when the test says so. */
function testSetting(first: number) {
  const stored = atom(first)
  const writes: { readonly value: number; readonly end: (isStored: boolean) => void }[] = []
  const setting = new EditedSetting({
    stored,
    default: 0,
    write: (value) => {
      const { promise, resolve } = Promise.withResolvers<boolean>()
      const end = (isStored: boolean) => {
        if (isStored) store.set(stored, value)
        resolve(isStored)
      }
      writes.push({ value, end })
      return promise
    },
  })
  return { setting, writes, shown: () => store.get(setting.provider), stored: () => store.get(stored) }
}

const turn = () => new Promise(setImmediate)
const mockTimers = ({ mock }: TestContext) => mock.timers.enable({ apis: ['setTimeout'] })

test('a change is shown at once and stored soon after the last one', async (context) => {
  mockTimers(context)
  const { setting, writes, shown } = testSetting(1)
  setting.set(2)
  context.mock.timers.tick(199)
  setting.set(3)
  context.mock.timers.tick(199)
  assert.deepEqual([shown(), writes], [3, []])
  context.mock.timers.tick(1)
  assert.deepEqual(
    writes.map(({ value }) => value),
    [3],
  )
  writes[0]?.end(true)
  assert.equal(await storeEdits(), true)
})

test('what is changed while the change before is stored is stored too, whoever waits', async (context) => {
  mockTimers(context)
  const { setting, writes, stored } = testSetting(1)
  setting.set(2)
  const closing = storeEdits()
  setting.set(3)
  const closingAgain = storeEdits()
  writes[0]?.end(true)
  await turn()
  writes[1]?.end(true)
  assert.deepEqual([await closing, await closingAgain, stored(), writes.length], [true, true, 3, 2])
})

test('a failed write stops those behind it, and the next try begins there', async (context) => {
  mockTimers(context)
  const first = testSetting(1)
  const second = testSetting(1)
  first.setting.set(2)
  second.setting.set(2)
  const closing = storeEdits()
  first.writes[0]?.end(false)
  assert.deepEqual([await closing, first.shown(), second.writes.length], [false, 2, 0])
  const again = storeEdits()
  first.writes[1]?.end(true)
  await turn()
  second.writes[0]?.end(true)
  assert.equal(await again, true)
})

test('a change that is taken back while it is stored is stored anew', async (context) => {
  mockTimers(context)
  const { setting, writes, stored } = testSetting(1)
  setting.set(2)
  const closing = storeEdits()
  setting.set(1)
  writes[0]?.end(true)
  await turn()
  writes[1]?.end(true)
  assert.deepEqual([await closing, stored()], [true, 1])
})

test('a change that is taken back writes nothing', async (context) => {
  mockTimers(context)
  const { setting, writes } = testSetting(1)
  setting.set(2)
  setting.set(1)
  assert.deepEqual([await storeEdits(), writes], [true, []])
})
