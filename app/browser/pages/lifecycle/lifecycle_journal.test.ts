import assert from 'node:assert/strict'
import { test } from 'node:test'
import '../../../../tests/test_window.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'

const { store } = await import('../../../platform/store.ts')
const { initialTabState } = await import('../../tabs/tab_state.ts')
const { lifecycleConsoleProvider, lifecycleJournal, recordPageEvent } = await import('./lifecycle_journal.ts')

function tabAt(url: string, title?: string): BrowserTabRuntime {
  const record = {
    id: '7',
    createdAtMs: 0,
    lastActiveAtMs: 0,
    currentHistoryIndex: 0,
    navigationEntries: [{ index: 0, url, title, visitedAtMs: 0 }],
  }
  return { id: '7', state: initialTabState(record, '1') } as BrowserTabRuntime
}

test('the journal says in a few words what became of a page and why, only while somebody watches', () => {
  recordPageEvent(tabAt('https://news.test/'), 'created', '网页挂载')
  assert.deepEqual(lifecycleJournal.records, [])
  store.set(lifecycleConsoleProvider, true)
  const news = tabAt('https://news.test/a', '  The   news ')
  recordPageEvent(news, 'retained', 'page-operation', 2)
  recordPageEvent(news, 'execution', '后台超过 30 秒：active → frozen')
  recordPageEvent(tabAt('https://news.test/', 'x'.repeat(200)), 'evicted', '内存压力 critical')
  recordPageEvent(tabAt('about:blank', ' '), 'disposed', 'tab_closed')
  assert.deepEqual(
    lifecycleJournal.records.map(({ message }) => message),
    [
      '+ 持有资源\nnews.test · The news\n原因：页面工具操作 · 持有：2',
      '~ 执行状态\nnews.test · The news\n原因：后台超过 30 秒：运行 → 已冻结',
      `− 驱逐文档\nnews.test · ${'x'.repeat(128)}…\n原因：内存压力 critical`,
      '− 销毁保活\n未命名网页\n原因：标签已关闭',
    ],
  )
})
