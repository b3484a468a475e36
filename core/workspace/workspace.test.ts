import assert from 'node:assert/strict'
import { globSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { longest } from '../../protocol/page_lengths.ts'
import { clearImageCache, getStorageUsage } from '../../protocol/runtime.ts'
import { Handle, OperationError } from '../../protocol/wire/wire.ts'
import * as getters from '../../protocol/workspace/getters.ts'
import * as calls from '../../protocol/workspace/operations.ts'
import * as recordCalls from '../../protocol/workspace/record_operations.ts'
import type { BrowserTab, TabHistoryPlace } from '../../protocol/workspace/tabs.ts'
import { testCore } from '../runtime/test_core.ts'
import { cutLongValues } from './cut_long_values.ts'

const workspace = Handle.standing('BrowserWorkspace')

/** A core with the words of this feature. */
async function testWorkspace(folder?: string) {
  const core = testCore(folder)
  await core.open()
  const { call } = core
  const graph = async () => {
    const { revision, ...records } = await call(recordCalls.getWorkspaceGraph, {
      workspace,
      since: 0,
      frontOnly: false,
    })
    return records
  }
  return {
    ...core,
    graph,
    newWindow: async (name?: string) => (await call(recordCalls.createWindow, { workspace, name })).id,
    privateWindow: async () => (await call(recordCalls.getOrCreatePrivateWindow, { workspace })).id,
    newTab: async (
      windowId: string,
      { url, opener, position }: { url?: string; opener?: string; position?: number } = {},
    ) => {
      const window = calls.windowHandle(windowId)
      return (await call(recordCalls.createTab, { window, url, openerTabId: opener, position })).id
    },
    focusTab: (id: string) => call(calls.focusTab, { tab: calls.tabHandle(id) }),
    closeTab: (id: string) => call(calls.closeTab, { tab: calls.tabHandle(id) }),
    tab: (tabId: string) => call(recordCalls.loadBrowserTab, { tabId }),
    commit: (id: string, url: string) =>
      call(recordCalls.commitTabNavigation, { tab: calls.tabHandle(id), url }),
    retitle: (id: string, navigationIndex: number, title: string) =>
      call(recordCalls.updateTabNavigationTitle, { tab: calls.tabHandle(id), navigationIndex, title }),
    readdress: (id: string, navigationIndex: number, url: string) =>
      call(recordCalls.updateTabNavigationUrl, { tab: calls.tabHandle(id), navigationIndex, url }),
    visit: (id: string, navigationIndex: number, navigation: number, isWaking = false) =>
      call(recordCalls.visitTabEntry, { tab: calls.tabHandle(id), navigationIndex, navigation, isWaking }),
    goTo: (id: string, navigationIndex: number) =>
      call(recordCalls.persistTabHistoryPosition, { tab: calls.tabHandle(id), navigationIndex }),
    visits: () =>
      core.core
        .db()
        .all<{ url: string; title: string }>('SELECT url, title FROM visit ORDER BY id')
        .map(({ url, title }) => `${title} ${url}`),
    /** Every window's tabs, the active one in brackets, and the window in front. */
    async layout() {
      const { windows, currentWindowId } = await graph()
      return {
        tabs: windows.map(({ tabIds, activeTabId }) =>
          tabIds.map((id) => (id === activeTabId ? `[${id}]` : id)).join(' '),
        ),
        front: windows.findIndex(({ id }) => id === currentWindowId),
      }
    },
  }
}

/** The addresses of a tab's history, the one shown in brackets. */
function historyOf({ navigationEntries, currentHistoryIndex }: BrowserTab): string {
  return navigationEntries
    .map(({ index, url }) => (index === currentHistoryIndex ? `[${url}]` : url))
    .join(' ')
}

const failureTag = (work: Promise<unknown>) =>
  work.then(
    () => 'none',
    (error: unknown) => (error instanceof OperationError ? (error.value as { tag: string }).tag : error),
  )

test('windows, tabs, histories and page states are there after the core was killed', async () => {
  const first = await testWorkspace()
  const news = await first.newWindow()
  const mail = await first.newWindow('Mail')
  const [a, b, c] = [await first.newTab(news), await first.newTab(news), await first.newTab(mail)]
  for (const url of ['https://a.test/1', 'https://a.test/2', 'https://a.test/3']) await first.commit(a, url)
  await first.retitle(a, 1, 'Two')
  await first.goTo(a, 1)
  await first.focusTab(b)
  const state = {
    platform: 'android',
    schemaVersion: 1,
    stateKind: 'kind',
    stateEncoding: 'raw_bytes',
    stateBytes: Uint8Array.of(1, 0, 255),
    sourceUrl: 'https://a.test/2',
    persistAllowed: true,
  }
  await first.call(calls.persistTabWebViewState, { tab: calls.tabHandle(a), ...state })
  await first.call(calls.persistThumbnail, { tabId: c, image: Uint8Array.of(9), persistAllowed: true })
  const before = await first.graph()

  // Nobody closed the first one: its database lies there as a killed process leaves it.
  const second = await testWorkspace(first.folder)
  assert.deepEqual(await second.graph(), before)
  assert.deepEqual(await second.layout(), { tabs: [`${a} [${b}]`, `[${c}]`], front: 0 })
  const stored = await second.call(calls.getTabWebViewState, { tab: calls.tabHandle(a) })
  assert.deepEqual(stored, {
    ...state,
    tabId: a,
    captureOsVersion: undefined,
    capturedAtMs: before.tabs[0]?.persistentWebViewStateMeta?.updatedAtMs,
  })
  assert.deepEqual(await second.call(calls.getThumbnail, { tabId: c }), Uint8Array.of(9))
  assert.equal(await second.call(calls.getThumbnail, { tabId: a }), undefined)
})

test('a private window answers like any other, leaves nothing on the disk and ends with the core', async () => {
  const first = await testWorkspace()
  const ordinary = await first.newTab(await first.newWindow())
  const window = await first.privateWindow()
  assert.equal(await first.privateWindow(), window)
  const tab = await first.newTab(window, { url: 'https://hidden.test/one' })
  await first.commit(tab, 'https://hidden.test/two')
  await first.retitle(tab, 1, 'hidden.test title')
  await first.readdress(tab, 0, 'https://hidden.test/changed')
  const bytes = new TextEncoder().encode('hidden.test '.repeat(50_000))
  const capture = { platform: 'android', schemaVersion: 1, stateKind: 'kind', stateEncoding: 'raw_bytes' }
  await first.call(calls.persistTabWebViewState, {
    tab: calls.tabHandle(tab),
    ...capture,
    stateBytes: bytes,
    persistAllowed: true,
  })
  await first.call(calls.persistThumbnail, { tabId: tab, image: bytes, persistAllowed: true })
  await first.focusTab(tab)

  assert.deepEqual(await first.layout(), { tabs: [`[${ordinary}]`, `[${tab}]`], front: 1 })
  const record = await first.call(recordCalls.loadBrowserTab, { tabId: tab })
  assert.equal(historyOf(record), 'https://hidden.test/changed [https://hidden.test/two]')
  assert.deepEqual(await first.call(calls.getThumbnail, { tabId: tab }), bytes)
  const state = await first.call(calls.getTabWebViewState, { tab: calls.tabHandle(tab) })
  assert.deepEqual(state?.stateBytes, bytes)

  const files = globSync('**/*', { cwd: first.folder, withFileTypes: true }).filter((file) => file.isFile())
  assert.ok(files.length > 0)
  for (const file of files) {
    assert.ok(!readFileSync(join(file.parentPath, file.name)).includes('hidden.test'), file.name)
  }
  const second = await testWorkspace(first.folder)
  assert.deepEqual(await second.layout(), { tabs: [`[${ordinary}]`], front: 0 })
  assert.notEqual(await second.newTab(await second.privateWindow()), tab)
})

test('tabs move only within their browsing context', async () => {
  const { call, layout, newTab, newWindow, privateWindow } = await testWorkspace()
  const [open, hidden] = [await newWindow(), await privateWindow()]
  const [a, b] = [await newTab(open), await newTab(hidden)]
  const before = await layout()
  const move = (tabIds: string[], targetWindowId: string) =>
    failureTag(call(calls.moveTabs, { tabIds, targetWindowId }))
  assert.deepEqual([await move([b], open), await move([a, b], hidden)], ['operation', 'operation'])
  const adopted = call(calls.adoptTab, { window: calls.windowHandle(open), tabId: b, sourceReference: 'x' })
  assert.equal(await failureTag(adopted), 'operation')
  assert.deepEqual(await layout(), before)
})

test('new tabs go to the end, to the place asked for, or behind those of their opener', async () => {
  const { layout, newTab, newWindow } = await testWorkspace()
  const window = await newWindow()
  const [a, b] = [await newTab(window), await newTab(window)]
  const c = await newTab(window, { opener: a })
  const d = await newTab(window, { opener: a })
  const e = await newTab(window, { opener: a, position: 0 })
  const f = await newTab(window, { position: 100 })
  assert.deepEqual((await layout()).tabs, [`${e} [${a}] ${c} ${d} ${b} ${f}`])
})

test('whoever closes a search goes on with what was opened from it', async () => {
  const { closeTab, focusTab, layout, newTab, newWindow } = await testWorkspace()
  const window = await newWindow()
  const form = await newTab(window)
  const search = await newTab(window, { opener: form })
  const [first, second] = [await newTab(window, { opener: search }), await newTab(window, { opener: search })]
  await focusTab(search)
  await closeTab(search)
  assert.deepEqual((await layout()).tabs, [`${form} [${first}] ${second}`])
  await closeTab(first)
  assert.deepEqual((await layout()).tabs, [`${form} [${second}]`])
})

test('behind a closed or moved tab comes the next one of its opener, then the opener, or else its neighbour', async () => {
  const { call, closeTab, focusTab, layout, newTab, newWindow } = await testWorkspace()
  const window = await newWindow()
  const [a, b, c] = [await newTab(window), await newTab(window), await newTab(window)]
  const [d, e] = [
    await newTab(window, { opener: a, position: 3 }),
    await newTab(window, { opener: a, position: 4 }),
  ]
  const shown = async () => (await layout()).tabs[0]

  await focusTab(d)
  await closeTab(d)
  assert.equal(await shown(), `${a} ${b} ${c} [${e}]`)
  await closeTab(e)
  assert.equal(await shown(), `[${a}] ${b} ${c}`)
  await closeTab(a)
  assert.equal(await shown(), `[${b}] ${c}`)
  await focusTab(c)
  const other = await newWindow()
  await call(calls.moveTab, { tab: calls.tabHandle(c), targetWindowId: other })
  assert.deepEqual(await layout(), { tabs: [`[${b}]`, `[${c}]`], front: 1 })
  await closeTab(b)
  assert.equal(await shown(), '')
})

test('moved tabs stand side by side where they were put', async () => {
  const { call, layout, newTab, newWindow } = await testWorkspace()
  const [left, right] = [await newWindow(), await newWindow()]
  const [a, b, c] = [await newTab(left), await newTab(left), await newTab(left)]
  const [x, y] = [await newTab(right), await newTab(right)]
  const tabsAfter = async (move: { tabIds: string[]; targetWindowId?: string; targetIndex?: number }) => {
    await call(calls.moveTabs, move)
    return (await layout()).tabs
  }
  assert.deepEqual(await tabsAfter({ tabIds: [a], targetIndex: 1 }), [`${b} [${a}] ${c}`, `[${x}] ${y}`])
  assert.deepEqual(await tabsAfter({ tabIds: [c, a], targetWindowId: right, targetIndex: 1 }), [
    `[${b}]`,
    `[${x}] ${c} ${a} ${y}`,
  ])
  assert.deepEqual(await tabsAfter({ tabIds: [x] }), [`[${b}]`, `${c} ${a} ${y} [${x}]`])
  assert.deepEqual(await tabsAfter({ tabIds: [] }), [`[${b}]`, `${c} ${a} ${y} [${x}]`])
})

test('behind a closed window comes the ordinary one that was last in front', async () => {
  const { call, layout, newTab, newWindow, privateWindow, focusTab } = await testWorkspace()
  const [a, b] = [await newWindow(), await newWindow()]
  const c = (await call(recordCalls.createUnselectedWindow, { workspace, name: 'Later' })).id
  assert.equal((await layout()).front, 1)
  await focusTab(await newTab(await privateWindow()))
  assert.equal((await layout()).front, 3)
  const close = (id: string) => call(calls.closeWindow, { window: calls.windowHandle(id) })
  await close(await privateWindow())
  assert.equal((await layout()).front, 1)
  await close(b)
  assert.equal((await layout()).front, 0)
  await close(a)
  await close(c)
  assert.deepEqual(await layout(), { tabs: [], front: -1 })
})

test('a tab keeps where it has been and where in that it stands, and each change answers in short', async () => {
  const { commit, goTo, newTab, newWindow, readdress, retitle, tab } = await testWorkspace()
  const id = await newTab(await newWindow(), { url: 'a:' })
  const after = async (change: Promise<TabHistoryPlace>) => {
    const { entryCount, currentIndex } = await change
    const record = await tab(id)
    assert.deepEqual(
      [entryCount, currentIndex],
      [record.navigationEntries.length, record.currentHistoryIndex],
    )
    return record
  }
  await commit(id, 'b:')
  assert.equal(historyOf(await after(commit(id, 'c:'))), 'a: b: [c:]')
  assert.equal(historyOf(await after(goTo(id, 0))), '[a:] b: c:')
  assert.equal(historyOf(await after(readdress(id, 2, 'c:#end'))), '[a:] b: c:#end')
  assert.equal((await after(retitle(id, 1, 'B'))).navigationEntries[1]?.title, 'B')
  assert.equal((await after(readdress(id, 1, 'b2:'))).navigationEntries[1]?.title, undefined)
  assert.equal(historyOf(await after(commit(id, 'd:'))), 'a: [d:]')
  for (const change of [goTo(id, 2), retitle(id, -1, 'x'), readdress(id, 5, 'x:')]) {
    assert.equal(await failureTag(change), 'notFound')
  }
})

test('a page that comes is one visit, under the address and title that its navigation ended up with', async () => {
  const { commit, core, folder, goTo, newTab, newWindow, readdress, retitle, visit, visits } =
    await testWorkspace()
  const tab = await newTab(await newWindow(), { url: 'http://a.test/' })
  await commit(tab, 'https://never.came/')
  await goTo(tab, 0)
  assert.deepEqual(await visits(), [])

  // It leads on at once, and replaces its own address later.
  await visit(tab, 0, 1)
  for (const url of ['https://a.test/', 'https://a.test/welcome']) {
    await readdress(tab, 0, url)
    await visit(tab, 0, 1)
  }
  await retitle(tab, 0, 'A')
  assert.deepEqual(await visits(), ['A https://a.test/welcome'])

  // Another page in its place is another visit; the same one again is none.
  await readdress(tab, 0, 'https://b.test/')
  await retitle(tab, 0, 'Not there yet')
  await visit(tab, 0, 2)
  await visit(tab, 0, 3)
  await retitle(tab, 0, 'B')
  const both = ['A https://a.test/welcome', 'B https://b.test/']
  assert.deepEqual(await visits(), both)

  // After a restart the site leads elsewhere.
  core.close()
  const next = await testWorkspace(folder)
  await next.visit(tab, 0, 3)
  await next.readdress(tab, 0, 'https://b.test/new')
  await next.visit(tab, 0, 3)
  assert.deepEqual(await next.visits(), [...both, ' https://b.test/new'])

  next.core.db().run('DELETE FROM visit')
  await next.retitle(tab, 0, 'Still open')
  assert.deepEqual(await next.visits(), [])
  // A tab that wakes doesn't bring back what was deleted; one that is loaded again, or shows another page, does.
  await next.visit(tab, 0, 4, true)
  assert.deepEqual(await next.visits(), [])
  await next.visit(tab, 0, 5)
  assert.deepEqual(await next.visits(), ['Still open https://b.test/new'])
  next.core.db().run('DELETE FROM visit')
  await next.visit(tab, 0, 5)
  assert.deepEqual(await next.visits(), [])
  await next.readdress(tab, 0, 'https://c.test/')
  await next.visit(tab, 0, 5)
  await next.readdress(tab, 0, 'vexlan://pdf-viewer')
  await next.visit(tab, 0, 5)
  assert.deepEqual(await next.visits(), [' https://c.test/'])
})

test('the oldest entries of a long history go, and the others keep their order', async () => {
  const { call, commit, newTab, newWindow, tab } = await testWorkspace()
  const id = await newTab(await newWindow(), { url: 'a:' })
  for (const url of ['b:', 'c:', 'd:', 'e:']) await commit(id, url)
  const place = await call(recordCalls.forgetOldestTabEntries, { tab: calls.tabHandle(id), count: 2 })
  assert.deepEqual(place, { entryCount: 3, currentIndex: 2 })
  assert.equal(historyOf(await tab(id)), 'c: d: [e:]')
  assert.deepEqual(await commit(id, 'f:'), { entryCount: 4, currentIndex: 3 })
})

test('what was stored before there were limits is cut to them', async () => {
  const { commit, core, goTo, newTab, newWindow, retitle, tab, visit, visits } = await testWorkspace()
  const window = await newWindow()
  const [long, short] = [await newTab(window, { url: 'a:0' }), await newTab(window, { url: 'b:0' })]
  for (let step = 1; step < 300; step++) await commit(long, `a:${step}`)
  await goTo(long, 200)
  await commit(short, `https://b.test/page?${'y'.repeat(1_900_000)}`)
  await visit(short, 1, 1)
  await retitle(short, 0, 'x'.repeat(10_000_000))
  core.db().execute(cutLongValues)

  const [first, second] = [await tab(long), await tab(short)]
  assert.equal(first.navigationEntries[first.currentHistoryIndex ?? -1]?.url, 'a:200')
  assert.deepEqual(
    first.navigationEntries.map(({ index, url }) => [index, url]),
    Array.from({ length: 99 }, (_, index) => [index, `a:${index + 151}`]),
  )
  assert.equal(historyOf(second), 'b:0 [https://b.test/]')
  assert.equal(second.navigationEntries[0]?.title?.length, longest.title)
  assert.deepEqual(await visits(), [])
})

test('what has gone meanwhile is named, and an id that was never one is refused', async () => {
  const { call, closeTab, newTab, newWindow, retitle } = await testWorkspace()
  const tab = await newTab(await newWindow(), { url: 'https://a.test/' })
  await closeTab(tab)
  for (const change of [call(calls.focusTab, { tab: calls.tabHandle(tab) }), retitle(tab, 0, 'Late')]) {
    const failure = await change.catch((error) => error.value)
    assert.deepEqual([failure.tag, failure.entity, failure.id], ['notFound', 'BrowserTab', tab])
  }
  assert.equal(await failureTag(call(calls.loadBrowserWindow, { windowId: '77' })), 'notFound')
  assert.equal(await failureTag(call(calls.loadBrowserTab, { tabId: "1' OR 1" })), 'invalidId')
  const thumbnail = { tabId: tab, image: Uint8Array.of(1), persistAllowed: true }
  assert.equal(await failureTag(call(calls.persistThumbnail, thumbnail)), 'notFound')
})

test('what may not be kept removes what was kept before', async () => {
  const { call, newTab, newWindow } = await testWorkspace()
  const tabId = await newTab(await newWindow())
  const tab = calls.tabHandle(tabId)
  const capture = { platform: 'a', schemaVersion: 1, stateKind: 'b', stateEncoding: 'c' }
  const image = Uint8Array.of(1)
  for (const persistAllowed of [true, false]) {
    await call(calls.persistTabWebViewState, { tab, ...capture, stateBytes: image, persistAllowed })
    const meta = await call(recordCalls.persistThumbnail, { tabId, image, persistAllowed })
    assert.equal(meta !== undefined, persistAllowed)
    assert.equal((await call(calls.getTabWebViewState, { tab })) !== undefined, persistAllowed)
  }
  const record = await call(recordCalls.loadBrowserTab, { tabId })
  assert.deepEqual(
    [record.persistentThumbnailMeta, record.persistentWebViewStateMeta],
    [undefined, undefined],
  )
})

test('the pictures of tabs are counted, and cleared they give their room back', async () => {
  const { call, dbPath, graph, newTab, newWindow, privateWindow } = await testWorkspace()
  const tabIds = [await newTab(await newWindow()), await newTab(await privateWindow())]
  const image = new Uint8Array(1_000_000)
  for (const tabId of tabIds) await call(recordCalls.persistThumbnail, { tabId, image, persistAllowed: true })
  const usage = async () => (await call(getStorageUsage)).screenshotBytes
  assert.equal(await usage(), 1_000_000n)
  await call(clearImageCache)
  assert.equal(await usage(), 0n)
  assert.deepEqual(
    (await graph()).tabs.map((tab) => tab.persistentThumbnailMeta),
    [undefined, undefined],
  )
  for (const tabId of tabIds) assert.equal(await call(calls.getThumbnail, { tabId }), undefined)
  const files = [dbPath, `${dbPath}-wal`].map((path) => statSync(path).size)
  assert.ok(Math.max(...files) < 1_000_000, String(files))
})

test('read field by field through handles, a workspace is the same as read at once', async () => {
  const { call, graph, commit, newTab, newWindow, privateWindow } = await testWorkspace()
  await newTab(await privateWindow(), { url: 'https://hidden.test/' })
  const tabId = await newTab(await newWindow('News'), { url: 'https://a.test/' })
  await commit(tabId, 'https://a.test/2')
  await call(calls.persistThumbnail, { tabId, image: Uint8Array.of(1), persistAllowed: true })

  async function fields<G extends getters.Getters>(of: G, object: Handle) {
    const read = Object.entries(of).map(async ([field, getter]) => [field, await call(getter, { object })])
    return Object.fromEntries(await Promise.all(read))
  }
  const graphHandle = await call(calls.getWorkspaceGraph, { workspace })
  const { windows, tabs, currentWindowId } = await fields(getters.workspaceGraphGetters, graphHandle)
  const readWindow = async (handle: Handle) => {
    const window = await fields(getters.windowGetters, handle)
    return { ...window, settings: await fields(getters.windowSettingsGetters, window.settings) }
  }
  const readTab = async (handle: Handle) => {
    const tab = await fields(getters.tabGetters, handle)
    const entries = tab.navigationEntries.map((entry: Handle) =>
      fields(getters.navigationEntryGetters, entry),
    )
    const meta = tab.persistentThumbnailMeta
    return {
      ...tab,
      navigationEntries: await Promise.all(entries),
      persistentThumbnailMeta: meta && (await fields(getters.thumbnailMetaGetters, meta)),
    }
  }
  assert.deepEqual(
    {
      windows: await Promise.all(windows.map(readWindow)),
      tabs: await Promise.all(tabs.map(readTab)),
      currentWindowId,
    },
    await graph(),
  )
  const committed = await call(calls.commitTabNavigation, {
    tab: calls.tabHandle(tabId),
    url: 'https://a.test/3',
  })
  assert.deepEqual(await fields(getters.commitResultGetters, committed), { navigationIndex: 2 })
})

test('the window in front comes first, and everything else with the next answer', async () => {
  const { call, newWindow, newTab } = await testWorkspace()
  const read = async (since: number, frontOnly: boolean) => {
    const { revision, tabs } = await call(recordCalls.getWorkspaceGraph, { workspace, since, frontOnly })
    return { revision, tabs: tabs.map(({ id, navigationEntries: [entry] }) => `${id} ${entry?.url}`) }
  }
  const alone = `${await newTab(await newWindow(), { url: 'https://a.test/' })} https://a.test/`
  const all = await read(0, true)
  assert.deepEqual(all.tabs, [alone])
  assert.deepEqual((await read(all.revision, false)).tabs, [])

  const inFront = `${await newTab(await newWindow(), { url: 'https://b.test/' })} https://b.test/`
  const front = await read(0, true)
  assert.deepEqual(front.tabs, [inFront])
  assert.deepEqual((await read(front.revision, false)).tabs, [alone, inFront])
})

test('whoever knows the workspace is told of the tabs that have changed since', async () => {
  const { call, core, newWindow, privateWindow, newTab, ...tabs } = await testWorkspace()
  const since = (revision: number) =>
    call(recordCalls.getWorkspaceGraph, { workspace, since: revision, frontOnly: false })
  const window = await newWindow()
  const hidden = await newTab(await privateWindow(), { url: 'https://hidden.test/' })
  const [first, second, third] = [await newTab(window), await newTab(window), await newTab(window)]
  const all = await since(0)
  assert.equal(all.tabs.length, 4)
  assert.deepEqual((await since(all.revision)).tabs, [])

  await tabs.commit(second, 'https://a.test/')
  await tabs.retitle(hidden, 0, 'Hidden')
  await tabs.closeTab(third)
  const changed = await since(all.revision)
  assert.deepEqual(changed.tabs.map(({ id }) => id).sort(), [second, hidden].sort())
  assert.equal(changed.windows.flatMap(({ tabIds }) => tabIds).length, 3)

  // Another core on the same data knows nothing of what this one has said.
  core.close()
  const next = await testWorkspace(tabs.folder)
  const anew = await next.call(recordCalls.getWorkspaceGraph, {
    workspace,
    since: changed.revision,
    frontOnly: false,
  })
  assert.deepEqual(anew.tabs.map(({ id }) => id).sort(), [first, second].sort())
})
