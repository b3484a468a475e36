import assert from 'node:assert/strict'
import { test } from 'node:test'
import { ViewDepartures } from './departures.ts'
import type { LiveView } from './live_view.ts'

function departuresOf(answer: 'CONFIRM' | 'CANCEL') {
  const asked: string[] = []
  const view = {
    targetId: 'main',
    session: { on() {} },
    address: 'https://shop.example/',
    ask: async (_: unknown, address: string) => {
      asked.push(address)
      return { action: answer }
    },
  }
  return { departures: new ViewDepartures(view as unknown as LiveView), asked }
}

test('a page that says only after the request that it is held is still asked about', async () => {
  const { departures, asked } = departuresOf('CANCEL')
  departures.begin('inner')
  const mayLeave = departures.mayLeave('main')
  departures.decide('inner', 'held')
  assert.equal(await mayLeave, false)
  assert.deepEqual(asked, ['https://shop.example/'])
  assert.equal(await departures.mayLeave('main'), true)
})

test('a frame that goes by itself asks for nobody else', async () => {
  const { departures, asked } = departuresOf('CONFIRM')
  departures.begin('inner')
  departures.decide('inner', 'held')
  assert.equal(await departures.mayLeave('other'), true)
  assert.deepEqual(asked, [])
  assert.equal(await departures.mayLeave('inner'), true)
  assert.equal(asked.length, 1)
})

test('a page that asks the person by itself waits as long as they do and is not asked about again', async (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] })
  const { departures, asked } = departuresOf('CONFIRM')
  for (const answer of ['refused', 'free'] as const) {
    departures.begin('main')
    departures.decide('main', 'asking')
    const mayLeave = departures.mayLeave('main')
    t.mock.timers.tick(60_000)
    departures.decide('main', answer)
    assert.equal(await mayLeave, answer === 'free')
  }
  assert.deepEqual(asked, [])
})
