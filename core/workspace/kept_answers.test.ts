import assert from 'node:assert/strict'
import { test } from 'node:test'
import { clearBrowserData } from '../../protocol/history.ts'
import { Handle } from '../../protocol/wire/wire.ts'
import * as calls from '../../protocol/workspace/operations.ts'
import * as recordCalls from '../../protocol/workspace/record_operations.ts'
import { testCore } from '../runtime/test_core.ts'

test('an answer to a form goes with its step, with its tab, with the history, and when it gets too much', async () => {
  const { core, call, open } = testCore()
  await open()
  const { id: windowId } = await call(recordCalls.createWindow, {
    workspace: Handle.standing('BrowserWorkspace'),
    name: undefined,
  })
  const url = 'https://grants.example/sent'
  const newTab = async () => {
    const details = { url, openerTabId: undefined, position: undefined }
    return (await call(recordCalls.createTab, { window: calls.windowHandle(windowId), ...details })).id
  }
  const answers = core.keptAnswers
  const store = (tabId: string, place: number, text = 'No. 984') =>
    answers.store({ tabId, place, answer: { url, status: 200, headers: [], text } })
  const kept = (tabId: string) => [0, 1, 2].filter((place) => answers.read({ tabId, place }) !== undefined)
  const goOn = (tabId: string) => call(calls.commitTabNavigation, { tab: calls.tabHandle(tabId), url })

  const tab = await newTab()
  await goOn(tab)
  for (const place of [0, 1, 2]) store(tab, place)
  assert.deepEqual(kept(tab), [0, 1])
  answers.store({ tabId: tab, place: 0, answer: undefined })
  assert.deepEqual(kept(tab), [1])
  await goOn(tab)
  for (const place of [0, 1, 2]) store(tab, place, 'x'.repeat(2_000_000))
  assert.deepEqual(kept(tab), [1, 2])

  const other = await newTab()
  store(other, 0)
  await call(calls.closeTab, { tab: calls.tabHandle(other) })
  assert.equal(core.db().all('SELECT * FROM tab_answer').length, 2)
  await call(clearBrowserData, {
    history: Handle.standing('BrowserHistory'),
    timeRange: 'last_hour',
    categories: ['history'],
  })
  assert.deepEqual(kept(tab), [])
})
