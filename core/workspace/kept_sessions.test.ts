import assert from 'node:assert/strict'
import { test } from 'node:test'
import { clearBrowserData } from '../../protocol/history.ts'
import { Handle } from '../../protocol/wire/wire.ts'
import * as calls from '../../protocol/workspace/operations.ts'
import * as recordCalls from '../../protocol/workspace/record_operations.ts'
import { testCore } from '../runtime/test_core.ts'

test('what pages keep for a tab goes with the tab, with the history of its site, and when it gets too much', async () => {
  const { core, call, open } = testCore()
  await open()
  const workspace = Handle.standing('BrowserWorkspace')
  const { id: windowId } = await call(recordCalls.createWindow, { workspace, name: undefined })
  const window = calls.windowHandle(windowId)
  const newTab = async (url: string) => {
    const { id } = await call(recordCalls.createTab, {
      window,
      url,
      openerTabId: undefined,
      position: undefined,
    })
    return id
  }
  const shop = 'https://shop.example'
  const mail = 'http://mail.example:8080'
  const { sessions } = core
  const store = (tabId: string, origin: string, items = '["a","b"]') =>
    sessions.store({ tabId, origin, items })
  const tab = await newTab(`${shop}/basket`)
  const other = await newTab(`${mail}/`)
  for (const each of [tab, other]) for (const origin of [shop, mail]) store(each, origin)
  const originsOf = (id: string) =>
    sessions
      .list(id)
      .map(({ origin }) => origin)
      .toSorted()
  const kept = () => [tab, other].map(originsOf)
  core.db().run('INSERT INTO visit (url, title, visited_at_ms) VALUES (?, ?, ?)', `${mail}/inbox`, '', 1)
  const clear = (timeRange: string) =>
    call(clearBrowserData, { history: Handle.standing('BrowserHistory'), timeRange, categories: ['history'] })
  await clear('last_hour')
  assert.deepEqual(kept(), [[mail, shop], [mail]])
  await clear('all')
  assert.deepEqual(kept(), [[shop], [mail]])

  const { id: copy } = await call(recordCalls.duplicateTab, {
    tab: calls.tabHandle(tab),
    url: shop,
    position: 1,
  })
  assert.deepEqual(originsOf(copy), [shop])
  store(copy, shop, '[]')
  const read = (tabId: string) => sessions.read({ tabId, origin: shop })
  assert.deepEqual([copy, tab].map(read), ['[]', '["a","b"]'])
  await call(calls.closeTab, { tab: calls.tabHandle(copy) })

  const long = JSON.stringify(['long', 'x'.repeat(7_900_000)])
  for (const origin of ['https://1.example', 'https://2.example']) store(other, origin, long)
  assert.equal(originsOf(other).length, 3)
  store(other, 'https://3.example', long)
  assert.equal(originsOf(other).length, 2)
  sessions.store({ tabId: other, origin: 'https://3.example', items: undefined })
  assert.equal(originsOf(other).length, 1)

  await call(calls.closeTab, { tab: calls.tabHandle(other) })
  store(other, mail)
  assert.deepEqual(kept(), [[shop], []])
  sessions.forgetSince(Date.now() - 60_000)
  assert.deepEqual(kept(), [[], []])
})
