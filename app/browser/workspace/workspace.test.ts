import assert from 'node:assert/strict'
import { beforeEach, test } from 'node:test'
import { setImmediate } from 'node:timers/promises'
import { testWindow } from '../../../tests/test_window.ts'
import { declaredErrorOf } from '../../core_bridge/runtime/core_errors.ts'
import { nativeCoreService } from '../../core_bridge/runtime/native_core_service.ts'
import { tabServiceClient } from '../../core_bridge/workspace/tab_service_client.ts'
import { windowServiceClient } from '../../core_bridge/workspace/window_service_client.ts'
import { browserToastProvider } from '../../design/overlays/toasts.ts'
import { store } from '../../platform/store.ts'
import { findTab } from '../tabs/open_tabs.ts'
import { effectiveUrl } from '../tabs/tab_state.ts'
import type { CommandResult } from './command_result.ts'
import {
  activateTab,
  closeTab,
  goBackInTab,
  leadBack,
  leadToTab,
  moveTabs,
  type NewTab,
  openTab,
} from './tab_commands.ts'
import { closeAllTabs, closeWholeWindow, closeWindow, focusWindow, openWindow } from './window_commands.ts'
import {
  launchWorkspace,
  restoreWorkspace,
  workspaceGraphProvider,
  workspaceLaunchProvider,
} from './workspace_state.ts'

beforeEach(async () => {
  await nativeCoreService.clearLocalData()
  store.set(workspaceLaunchProvider, 'restore')
  await launchWorkspace()
})

const graph = () => store.get(workspaceGraphProvider)
const windowId = (index: number) => graph().windows[index]?.id ?? ''

/** Each window by its type and name with its tabs, the one in front in brackets, and a star at the window in front. */
function summary(): string[] {
  return graph().windows.map(({ id, type, name, tabIds, activeTabId }) => {
    const pages = tabIds.map((tabId) => {
      const tab = findTab(tabId)
      assert.ok(tab)
      const page = effectiveUrl(tab.state).replace('vexlan://', '')
      return tabId === activeTabId ? `[${page}]` : page
    })
    return [id === graph().currentWindowId ? `${type}*` : type, name, ...pages].filter(Boolean).join(' ')
  })
}

async function succeeded<T>(command: Promise<CommandResult<T>>): Promise<T> {
  const result = await command
  assert.ok(result.outcome === 'success', JSON.stringify(result))
  return result.value
}

async function failed(command: Promise<CommandResult<unknown>>): Promise<string> {
  const result = await command
  assert.ok(result.outcome === 'failure', JSON.stringify(result))
  return `${result.operation}: ${(result.error as Error).message}`
}

const errorTag = (error: unknown) => (declaredErrorOf(error) as { tag?: string } | undefined)?.tag

const open = (page: string, details: Partial<NewTab> = {}) =>
  succeeded(openTab({ windowId: windowId(0), url: `vexlan://${page}`, focus: false, ...details }))

test('there is always an ordinary window, with the home page when it is new, and a private one', async () => {
  assert.deepEqual(summary(), ['normal* [home]', 'private'])
  const [known] = graph().windows
  await restoreWorkspace()
  assert.equal(graph().windows[0], known)
  await succeeded(closeWindow(windowId(1)))
  await succeeded(closeWindow(windowId(0)))
  assert.deepEqual(summary(), ['normal* [home]', 'private'])
})

test('a launch can begin with a new window, or with the first run in an ordinary one', async () => {
  store.set(workspaceLaunchProvider, 'newWindow')
  await launchWorkspace()
  assert.deepEqual(summary(), ['normal [home]', 'normal* [home]', 'private'])
  await succeeded(focusWindow(windowId(2)))
  store.set(workspaceLaunchProvider, 'onboarding')
  for (const _ of ['first', 'again']) {
    await launchWorkspace()
    assert.deepEqual(summary(), ['normal* home [onboarding]', 'normal [home]', 'private'])
  }
})

test('a tab that closes gives way to the one that had opened it, wherever that is', async () => {
  const opener = await open('history')
  await open('version')
  const opened = await open('updates', { openerTabId: opener, focus: true })
  assert.deepEqual(summary(), ['normal* home history [updates] version', 'private'])
  await succeeded(closeTab(opened))
  assert.deepEqual(summary(), ['normal* home [history] version', 'private'])

  const elsewhere = await succeeded(openWindow({ urls: ['vexlan://home'], focus: true }))
  const far = await open('updates', { windowId: elsewhere, openerTabId: opener, focus: true })
  const next = await open('version', { windowId: elsewhere, openerTabId: opener })
  // It has nowhere to go back to but the tab it came from, though another link of that one would be next.
  await succeeded(goBackInTab(far))
  await succeeded(closeTab(next))
  assert.deepEqual(summary(), ['normal* home [history] version', 'normal [home]', 'private'])
  await succeeded(closeTab(opener))
  assert.deepEqual(summary(), ['normal* home [version]', 'normal [home]', 'private'])
  assert.equal((await closeTab(opener)).outcome, 'skipped')
})

test('a new tab that closes again leads back to where the person was, unless they have looked elsewhere', async () => {
  const [history] = [await open('history'), await open('version')]
  await activateTab(history)
  await succeeded(closeTab(await open('updates', { focus: true })))
  assert.deepEqual(summary(), ['normal* home [history] version', 'private'])

  const shown = await open('updates')
  await leadToTab(shown)
  await leadBack(shown, activateTab)
  assert.deepEqual(summary(), ['normal* home [history] version updates', 'private'])
  await succeeded(closeTab(shown))

  const updates = await open('updates', { focus: true })
  await activateTab(history)
  await activateTab(updates)
  await succeeded(closeTab(updates))
  assert.deepEqual(summary(), ['normal* home history [version]', 'private'])
})

test('the last tab of a private window gives way to the ordinary one that was in front, but not in the overview', async () => {
  await open('history', { focus: true })
  await succeeded(openWindow({ urls: ['vexlan://home'], focus: false }))
  const secret = windowId(2)
  const [first, last] = [
    await open('version', { windowId: secret, focus: true }),
    await open('updates', { windowId: secret, focus: true }),
  ]
  await succeeded(closeTab(first))
  await succeeded(closeTab(last))
  assert.deepEqual(summary(), ['normal* home [history]', 'normal [home]', 'private'])

  const card = await open('version', { windowId: secret })
  await activateTab(card)
  await succeeded(closeTab(card, async () => {}))
  assert.deepEqual(summary(), ['normal home [history]', 'normal [home]', 'private*'])
})

test('an emptied window goes, and the one with tabs comes where the person was last; one with a name stays', async () => {
  const [second, third] = [
    await succeeded(openWindow({ urls: ['vexlan://history'], focus: true })),
    await succeeded(
      openWindow({ name: 'News', urls: ['vexlan://version', 'vexlan://updates'], focus: false }),
    ),
  ]
  await succeeded(focusWindow(third))
  await succeeded(focusWindow(second))
  await succeeded(closeTab(graph().windows[1]?.activeTabId ?? ''))
  assert.deepEqual(summary(), ['normal [home]', 'normal* News [version] updates', 'private'])
  await succeeded(closeAllTabs(third))
  assert.deepEqual(summary(), ['normal* [home]', 'normal News', 'private'])
  // Somebody who looks at an empty one among the cards stays there, until the browser ends.
  await succeeded(focusWindow(third))
  await restoreWorkspace()
  assert.deepEqual(summary(), ['normal [home]', 'normal* News', 'private'])
  await succeeded(windowServiceClient.createUnselectedWindow())
  await launchWorkspace()
  assert.deepEqual(summary(), ['normal* [home]', 'normal News', 'private'])
  await succeeded(closeTab(graph().windows[0]?.activeTabId ?? ''))
  assert.deepEqual(summary(), ['normal*', 'normal News', 'private'])
})

test('whoever moves the last tab out of a window goes on with it, and the window goes', async () => {
  const target = await succeeded(openWindow({ urls: ['vexlan://version'], focus: false }))
  await succeeded(openWindow({ urls: ['vexlan://updates'], focus: true }))
  await succeeded(focusWindow(windowId(0)))
  const home = graph().windows[0]?.activeTabId ?? ''
  await succeeded(moveTabs([home], { windowId: target }))
  assert.deepEqual(summary(), ['normal* version [home]', 'normal [updates]', 'private'])
  const last = graph().windows[1]?.activeTabId ?? ''
  await succeeded(openWindow({ moveTabId: last, focus: false }))
  assert.deepEqual(summary(), ['normal* version [home]', 'normal [updates]', 'private'])
})

test('an emptied window stays while a tab is on its way there', async () => {
  const moved = await open('updates')
  const ways = [
    (target: string) => open('updates', { windowId: target }),
    (target: string) => succeeded(moveTabs([moved], { windowId: target })),
  ]
  for (const bring of ways) {
    const target = await succeeded(openWindow({ urls: ['vexlan://version'], focus: false }))
    const last = graph().windows[1]?.activeTabId ?? ''
    await Promise.all([closeTab(last), bring(target)])
    assert.equal(summary()[1], 'normal [updates]')
    await succeeded(closeWindow(target))
  }
})

test('a window closes whole, but the only ordinary one stays for new tabs', async () => {
  await open('history')
  const secret = windowId(1)
  await open('updates', { windowId: secret, focus: true })
  await succeeded(openWindow({ name: 'News', urls: ['vexlan://version'], focus: false }))
  await succeeded(closeWholeWindow(secret))
  assert.deepEqual(summary(), ['normal* [home] history', 'normal News [version]', 'private'])
  await succeeded(closeWholeWindow(windowId(1)))
  await succeeded(closeWholeWindow(windowId(0)))
  assert.deepEqual(summary(), ['normal*', 'private'])
})

test('what is selected while a tab closes stays in front', async () => {
  const [opener, other] = [await open('history'), await open('version')]
  const elsewhere = await succeeded(openWindow({ urls: ['vexlan://home'], focus: true }))
  const far = await open('updates', { windowId: elsewhere, openerTabId: opener, focus: true })
  const closing = closeTab(far)
  await Promise.all([activateTab(other), closing])
  assert.deepEqual(summary(), ['normal* home history [version]', 'normal [home]', 'private'])
})

test('tabs move within their browsing context', async () => {
  const [one, two] = [await open('history'), await open('version')]
  const target = await succeeded(openWindow({ name: ' News ', moveTabId: one, focus: false }))
  await succeeded(moveTabs([two], { windowId: target, index: 0 }))
  assert.deepEqual(summary(), ['normal* [home]', 'normal News version [history]', 'private'])
  assert.equal(findTab(two)?.state.windowId, target)

  const distinct = 'workspace.moveTabs: Expected distinct tabs and a non-negative index'
  assert.equal(await failed(moveTabs([], {})), distinct)
  assert.equal(await failed(moveTabs([one, one], {})), distinct)
  assert.equal(await failed(moveTabs([one], { index: -1 })), distinct)
  const privateWindow = windowId(2)
  const unavailable = 'workspace.moveTabs: The requested browsing context is unavailable'
  assert.equal(await failed(moveTabs([one], { windowId: privateWindow })), unavailable)
  const secret = await open('history', { windowId: privateWindow })
  assert.match(
    await failed(openWindow({ moveTabId: secret, focus: true })),
    /cannot move to this browsing context$/,
  )
  assert.equal(graph().windows.length, 3)
})

test('what is selected shows at once; a refused selection is taken back unless another one followed', async () => {
  const [one, two] = [await open('history'), await open('version')]
  const selecting = activateTab(one)
  assert.deepEqual(summary(), ['normal* home [history] version', 'private'])
  await succeeded(selecting)

  // Gone without the window's knowledge.
  await succeeded(tabServiceClient.closeTab(two))
  const refusedSelection = activateTab(two)
  assert.deepEqual(summary(), ['normal* home history [version]', 'private'])
  assert.equal((await refusedSelection).outcome, 'failure')
  assert.deepEqual(summary(), ['normal* home [history] version', 'private'])
  assert.ok(graph().lastError)

  const late = activateTab(two)
  await succeeded(focusWindow(windowId(1)))
  await late
  assert.deepEqual(summary(), ['normal home history [version]', 'private*'])
  await restoreWorkspace()
  assert.deepEqual(summary(), ['normal home [history]', 'private*'])
})

test('a selection made while the workspace is read stays', async () => {
  const tab = await open('history')
  const restoring = restoreWorkspace()
  await activateTab(tab)
  await restoring
  assert.deepEqual(summary(), ['normal* home [history]', 'private'])
})

test('what is selected while tabs move or open stays in front, wherever it is by then', async () => {
  const other = await succeeded(openWindow({ urls: ['vexlan://home'], focus: false }))
  const move = (tabId: string) => moveTabs([tabId], { windowId: other })
  const orders: ((tabId: string) => Promise<unknown>)[] = [
    (tabId) => Promise.all([move(tabId), activateTab(tabId)]),
    (tabId) => Promise.all([activateTab(tabId), move(tabId)]),
    async (tabId) => {
      const moving = move(tabId)
      for (let turn = 0; turn < 3; turn++) await setImmediate()
      await Promise.all([activateTab(tabId), moving])
    },
  ]
  for (const meet of orders) {
    const tabId = await open('history')
    await meet(tabId)
    for (const _ of ['at once', 'later']) {
      assert.match(summary()[1] ?? '', /^normal\* .*\[history\]$/)
      await restoreWorkspace()
    }
    await succeeded(closeTab(tabId))
    await succeeded(focusWindow(windowId(0)))
  }

  const empty = await succeeded(openWindow({ name: 'News', urls: ['vexlan://home'], focus: false }))
  await succeeded(closeAllTabs(empty))
  await Promise.all([open('version', { windowId: empty }), focusWindow(empty)])
  for (const _ of ['at once', 'later']) {
    assert.deepEqual(summary()[2], 'normal* News [version]')
    await restoreWorkspace()
  }
})

test('a tab does not move to a window that has just closed', async () => {
  const target = await succeeded(openWindow({ focus: false }))
  const tabId = await open('history')
  await succeeded(windowServiceClient.closeWindow(target))
  const moved = await moveTabs([tabId], { windowId: target })
  assert.equal(moved.outcome === 'failure' && errorTag(moved.error), 'notFound')
  assert.deepEqual(summary(), ['normal* [home] history', 'private'])
})

test('a window to which a tab is moving does not close, and nobody loses the tab', async () => {
  const target = await succeeded(openWindow({ focus: false }))
  const tabId = await open('history')
  for (const close of [closeWindow, closeAllTabs]) {
    const closing = close(target)
    const moved = await moveTabs([tabId], { windowId: target })
    assert.deepEqual([moved.outcome, (await closing).outcome], ['success', 'skipped'])
    assert.deepEqual(summary(), ['normal* [home]', 'normal [home] history', 'private'])
  }
  const closed = closeWindow(target)
  await closed
  const late = await moveTabs([await open('version')], { windowId: target })
  assert.equal(late.outcome === 'failure' && errorTag(late.error), 'notFound')
  assert.deepEqual(summary(), ['normal* [home] version', 'private'])
})

test('a step that is stored while the workspace is read stays', async () => {
  const tab = findTab(await open('history'))
  assert.ok(tab)
  const { receive } = testWindow
  const late: Parameters<typeof receive>[] = []
  testWindow.receive = (...message) => void late.push(message)
  tab.navigation.showOwnPage('vexlan://version')
  tab.navigation.showOwnPage('vexlan://updates')
  const restoring = restoreWorkspace()
  for (const count of [1, Number.POSITIVE_INFINITY]) {
    await setImmediate()
    for (const message of late.splice(0, count)) receive(...message)
  }
  testWindow.receive = receive
  await restoring
  assert.equal(effectiveUrl(tab.state), 'vexlan://updates')
})

test('only web pages and our own open, whoever hands over the address', async () => {
  for (const url of ['javascript:alert(1)', 'data:text/html,x', 'file:///etc/passwd', 'vexlan://nowhere']) {
    const refusal = /Only web pages and pages of the browser can be opened$/
    assert.match(await failed(openTab({ windowId: windowId(0), url, focus: true })), refusal)
    assert.match(await failed(openWindow({ urls: ['https://a.test/', url], focus: true })), refusal)
  }
  assert.deepEqual(summary(), ['normal* [home]', 'private'])
})

test('a tab does not come back to an address that no page could come of', async () => {
  const tab = findTab(await open('history'))
  assert.ok(tab)
  tab.navigation.refuse({ url: 'nowhere:' }, { type: 'UNSUPPORTED_SCHEME', description: '' })
  await tab.navigation.storeWish()
  const stored = await succeeded(tabServiceClient.getTab(tab.id))
  assert.deepEqual(
    stored.navigationEntries.map(({ url }) => url),
    ['vexlan://history'],
  )
})

test('a step that is on its way when its tab closes is no failure', async () => {
  const tab = findTab(await open('history'))
  assert.ok(tab)
  const closing = closeTab(tab.id)
  tab.navigation.showOwnPage('vexlan://version')
  await Promise.all([closing, tab.navigation.stored.written()])
  assert.deepEqual(store.get(browserToastProvider), [])
})

test('all tabs of a window close together, unless they have changed while they were shown going', async () => {
  await open('history')
  const result = await closeAllTabs(windowId(0), async () => void (await open('version')))
  assert.equal(result.outcome, 'skipped')
  await succeeded(closeAllTabs(windowId(0)))
  assert.deepEqual(summary(), ['normal*', 'private'])
  assert.equal((await closeAllTabs(windowId(0))).outcome, 'skipped')
  await open('history')
  assert.deepEqual(summary(), ['normal* [history]', 'private'])
})

test('when the core ends, everything comes back but what was private', async () => {
  await open('history', { windowId: windowId(1), focus: true })
  const privateTab = graph().windows[1]?.activeTabId ?? ''
  const tab = findTab(await open('version'))
  testWindow.endCore()
  await restoreWorkspace()
  assert.deepEqual(summary(), ['normal* [home] version', 'private'])
  assert.equal(findTab(privateTab), undefined)
  assert.equal(tab?.lifetime.aborted, false)
})

test('a tab that was created when the core ended is not created again', async () => {
  const { core } = testWindow
  const receive = core.receive.bind(core)
  let isCreated = false
  core.receive = (message) => {
    if (isCreated) testWindow.endCore()
    else receive(message)
    isCreated = true
  }
  await open('history')
  await restoreWorkspace()
  assert.deepEqual(summary(), ['normal* [home] history', 'private'])
})

test('a step that was on its way when the core ended is stored once', async () => {
  const tab = findTab(await open('history'))
  assert.ok(tab)
  const { receive } = testWindow
  for (const [url, isStored] of [
    ['vexlan://version', false],
    ['vexlan://updates', true],
  ] as const) {
    if (!isStored) testWindow.core.receive = () => {}
    testWindow.receive = () => {}
    tab.navigation.showOwnPage(url)
    await setImmediate()
    testWindow.receive = receive
    testWindow.endCore()
    await tab.navigation.stored.written()
    assert.equal(effectiveUrl(tab.state), url)
  }
  const { navigationEntries } = await succeeded(tabServiceClient.getTab(tab.id))
  const urls = ['vexlan://history', 'vexlan://version', 'vexlan://updates']
  assert.deepEqual(
    [navigationEntries, tab.state.history.entries].map((entries) => entries.map(({ url }) => url)),
    [urls, urls],
  )
  assert.deepEqual(store.get(browserToastProvider), [])
})

test('a history that the core holds otherwise is taken over whole, and later steps are stored again', async () => {
  const tab = findTab(await open('history'))
  assert.ok(tab)
  const urls = () => tab.state.history.entries.map(({ url }) => url.replace('vexlan://', '')).join(' ')
  await succeeded(tabServiceClient.commitNavigation(tab.id, 'https://a.test/'))
  tab.navigation.showOwnPage('vexlan://version')
  assert.equal(urls(), 'history version')
  await tab.navigation.stored.written()
  assert.equal(urls(), 'history https://a.test/ version')
  tab.navigation.showOwnPage('vexlan://updates')
  tab.navigation.go(-1)
  await tab.navigation.stored.written()
  const stored = await succeeded(tabServiceClient.getTab(tab.id))
  assert.deepEqual([urls(), stored.currentHistoryIndex], ['history https://a.test/ version updates', 2])
})
