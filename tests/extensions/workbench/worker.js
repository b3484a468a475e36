const of = (promise) => promise.catch((error) => error.message)
const pathOf = (url) => new URL(url).pathname

/** By tab, as the browser tells it. */
const changes = []
chrome.tabs.onUpdated.addListener((id, { status, url }) => {
  if (status) changes.push([id, status, ...(url ? [pathOf(url)] : [])])
})

// Were the name not there, this worker would end here.
chrome.webNavigation.onCommitted.addListener(() => {})

/** Files away the page that the person is signed in to. What it learns on the way, it says there. */
const steps = {
  async windows(tab) {
    const all = await chrome.windows.getAll({ populate: true })
    const added = await chrome.windows.create({ url: new URL('/aside', tab.url).href, focused: false })
    await chrome.windows.remove(added.id)
    const left = await chrome.windows.getAll()
    return [
      all.map(({ focused, incognito, tabs }) => [focused, incognito, tabs.map(({ url }) => pathOf(url))]),
      added.tabs.length,
      left.length,
      await of(chrome.windows.get(1_000_001)),
    ]
  },
  /** Finds tabs in every way, and brings one back that shows no page. */
  async tabs({ id }) {
    await chrome.tabs.update(id, { muted: true })
    const queries = [
      { windowType: 'normal' },
      { windowType: 'popup' },
      { audible: false },
      { muted: false },
      { muted: true, title: 'Work*desk' },
    ]
    const found = await Promise.all(queries.map((query) => chrome.tabs.query(query)))
    const empty = await chrome.tabs.create({ active: false })
    const again = await chrome.tabs.create({ url: empty.url })
    await chrome.tabs.remove([empty.id, again.id])
    return [found.map(({ length }) => length), again.url, again.discarded]
  },
  /** Also those that a page has made itself. */
  async frames({ id: tabId }) {
    const func = () => [location.protocol, globalThis.isMet]
    const found = await chrome.scripting.executeScript({ target: { tabId, allFrames: true }, func })
    return found.map(({ result }) => result).sort()
  },
  /** Its own pages give web pages the address under which they know a file. */
  async file({ id: tabId }) {
    const func = async (address) => (await fetch(address)).status
    const args = [chrome.runtime.getURL('panel.js')]
    const [{ result }] = await chrome.scripting.executeScript({ target: { tabId }, func, args })
    return result
  },
  changes: ({ id }) => changes.flatMap(([of, ...change]) => (of === id ? [change] : [])),
  /** Of its own, behind the tab in front. */
  async ownPage() {
    const { id } = await chrome.tabs.create({ url: 'panel.html?behind', active: false })
    while ((await chrome.tabs.get(id)).status === 'loading')
      await new Promise((resolve) => setTimeout(resolve, 20))
    const answer = await chrome.tabs.sendMessage(id, 'Who is there?')
    const pages = await chrome.runtime.getContexts({ contextTypes: ['TAB', 'POPUP'] })
    await chrome.tabs.remove(id)
    return [answer, pages.map(({ contextType, tabId }) => [contextType, tabId === id]).sort()]
  },
  /** Looks for what it could use. What is there and can't be done fails, and questions find as little as there may be. */
  missing: async ({ id: tabId }) => [
    typeof chrome.fontSettings,
    typeof chrome.tabs.group,
    (await chrome.webNavigation.getAllFrames({ tabId })).length,
    await of(chrome.tabs.discard()),
    await chrome.tabGroups.query({}),
  ],
  menus: () =>
    new Promise((resolve) => {
      const parentId = chrome.contextMenus.create({ id: 'tools', title: 'Tools' })
      const hammer = { id: 'hammer', parentId, title: 'Hammer' }
      chrome.contextMenus.create(hammer, () => resolve(chrome.runtime.lastError ?? parentId))
    }),
  async badge({ id: tabId }) {
    await chrome.action.setBadgeText({ text: 'all' })
    await chrome.action.setBadgeText({ tabId, text: 'one' })
    const before = await chrome.action.getBadgeText({ tabId })
    await chrome.action.setBadgeText({ tabId, text: null })
    return [before, await chrome.action.getBadgeText({ tabId })]
  },
  /** A small window that has done its work leaves nothing behind. */
  async smallWindow({ url, id }) {
    const { type, tabs } = await chrome.windows.create({ url: new URL('/aside', url).href, type: 'popup' })
    const isInFront = async () =>
      (await chrome.tabs.get(id)).active && (await chrome.windows.getAll())[0].focused
    const wasInFront = await isInFront()
    await chrome.tabs.remove(tabs[0].id)
    while ((await chrome.windows.getAll()).length > 1) await new Promise((resolve) => setTimeout(resolve, 20))
    return [type, wasInFront, await isInFront()]
  },
  /** No page of the web is open. */
  async cookieAlone() {
    const place = { url: 'http://127.0.0.1/', name: 'early' }
    await chrome.cookies.set({ ...place, value: 'kept' })
    const { value } = await chrome.cookies.get(place)
    await chrome.cookies.remove(place)
    return value
  },
  async cookies({ url }) {
    const { value, httpOnly } = await chrome.cookies.get({ url, name: 'person' })
    const me = await fetch(new URL('/me', url)).then((answer) => answer.text())
    const unset = { domain: null, expirationDate: null, storeId: null }
    await chrome.cookies.set({ url, name: 'note', value: 'kept', ...unset })
    const names = (await chrome.cookies.getAll({ url })).map(({ name }) => name)
    await chrome.cookies.remove({ url, name: 'note' })
    return [
      value,
      httpOnly,
      me,
      names.sort(),
      await chrome.cookies.get({ url, name: 'note' }),
      await of(chrome.cookies.get({ url: 'https://elsewhere.invalid/', name: 'person' })),
    ]
  },
  async bookmarks({ url, title }) {
    const folder = await chrome.bookmarks.create({ title: 'Work' })
    const page = await chrome.bookmarks.create({ parentId: folder.id, title, url })
    const found = await chrome.bookmarks.search('  WORK   desk')
    const [top] = await chrome.bookmarks.getTree()
    const refused = await of(chrome.bookmarks.remove(folder.id))
    const moved = await chrome.bookmarks.move(page.id, { parentId: 'root', index: 0 })
    await chrome.bookmarks.update(page.id, { title: 'Renamed' })
    await chrome.bookmarks.removeTree(folder.id)
    const [{ children }] = await chrome.bookmarks.getSubTree('root')
    return [
      found.length,
      top.children[0].children.at(-1).children.map((node) => node.title),
      refused,
      moved.index,
      children[0].title,
    ]
  },
  async downloads({ url }) {
    const id = await chrome.downloads.download({
      url: new URL('/file', url).href,
      filename: '../../notes.txt',
    })
    for (;;) {
      const [item] = await chrome.downloads.search({ id })
      if (item.state !== 'in_progress')
        return [item.state, item.bytesReceived, item.filename.split(/[\\/]/).at(-1), item.exists]
      await new Promise((resolve) => setTimeout(resolve, 20))
    }
  },
  async permissions() {
    const wanted = { origins: ['https://example.org/*'] }
    return [
      await chrome.permissions.contains({ origins: ['http://127.0.0.1/desk'] }),
      await of(chrome.permissions.request({ permissions: ['history'] })),
      await chrome.permissions.request(wanted),
      await chrome.permissions.contains(wanted),
      await chrome.permissions.remove(wanted),
      await chrome.permissions.contains(wanted),
      await of(chrome.permissions.remove({ permissions: ['tabs'] })),
    ]
  },
}

globalThis.runStep = async (name) => {
  if (name === 'cookieAlone') return steps[name]()
  // The browser knows of a page a moment before its history does.
  for (;;) {
    const [tab] = await chrome.tabs.query({ url: 'http://127.0.0.1/desk' })
    if (tab) return steps[name](tab)
  }
}
// Pages of the extension are in no tab of Chromium's.
chrome.runtime.onConnect.addListener((port) => port.postMessage(port.sender.tab === undefined))
chrome.runtime.onMessage.addListener((name, _, respond) => {
  runStep(name).then(respond, (error) => respond(error.stack))
  return true
})
