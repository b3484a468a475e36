import assert from 'node:assert/strict'
import { test } from 'node:test'
import '../../../tests/test_window.ts'
import type { OperationResult } from '../runtime/repository_support.ts'
import { tabServiceClient as tabs } from './tab_service_client.ts'
import { windowServiceClient as windows } from './window_service_client.ts'
import { workspaceGraphClient } from './workspace_graph_client.ts'

async function succeeded<T>(action: Promise<OperationResult<T>>): Promise<T> {
  const result = await action
  assert.ok(result.outcome === 'success', JSON.stringify(result))
  return result.value
}

test('what is created comes back as the core keeps it, and the graph holds it', async () => {
  const window = await succeeded(windows.createWindow())
  const tab = await succeeded(tabs.createTab(window.id, { url: ' https://a.test/ ', openerTabId: '  ' }))
  assert.deepEqual(
    tab.navigationEntries.map(({ url }) => url),
    ['https://a.test/'],
  )
  assert.equal((await succeeded(tabs.createTab(window.id, { url: '   ' }))).currentHistoryIndex, undefined)
  await succeeded(windows.renameWindow(window.id, ' News '))
  const { name } = await succeeded(windows.createUnselectedWindow('  '))
  assert.equal(name, '')

  const graph = await succeeded(workspaceGraphClient.getWorkspaceGraph())
  assert.deepEqual(graph.tabsById.get(tab.id), tab)
  assert.equal(graph.currentWindowId, window.id)
  assert.deepEqual(
    (await succeeded(windows.getAllWindows())).map((each) => each.name),
    ['News', ''],
  )
  // An index beyond what the core can be told means the end.
  await succeeded(tabs.moveTabs([tab.id], { targetIndex: 5_000_000_000 }))
  const [moved] = await succeeded(windows.getAllWindows())
  assert.equal(moved?.tabIds[1], tab.id)
})

test('arguments that mean nothing fail the action by name', async () => {
  const failures = {
    'tab.focusTab tabId': tabs.focusTab('  '),
    'tab.commitNavigation url': tabs.commitNavigation('1', ' '),
    'tab.moveTab targetWindowId': tabs.moveTab('1', ''),
    'tab.moveTabs tabId': tabs.moveTabs(['1', ' ']),
    'tab.moveTabs targetIndex': tabs.moveTabs(['1'], { targetIndex: -1 }),
    'window.renameWindow name': windows.renameWindow('1', '   '),
  }
  for (const [expected, action] of Object.entries(failures)) {
    const result = await action
    assert.ok(result.outcome === 'failure')
    assert.equal(`${result.operation} ${(result.error as { argument: string }).argument}`, expected)
  }
  assert.equal((await tabs.closeTab('no number')).outcome, 'failure')
})
