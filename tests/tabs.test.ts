/*
 * Drives the tabs of a browser window and checks what is shown, what is stored and which page is
 * in front. Functions given to `run` are executed inside the window, where `testTabs` lives, so
 * values from the test are handed in as arguments instead of being closed over.
 * `HistoryWindow.history` compares the shown list with the stored one at each call, so every check
 * of a history is one of storage too. Most tests share one window and inherit the past of its tab,
 * so they compare with a `start` read beforehand or match only the end of the list. The restart
 * test opens windows of its own on a new profile.
 */
import assert from 'node:assert/strict'
import { once } from 'node:events'
import { rmSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { type AddressInfo, connect, createServer } from 'node:net'
import { after, test } from 'node:test'
import type { Page } from 'puppeteer-core'
import { ViewHistory } from '../engine/views/history.ts'
import { buildTestWindow } from './build_test_window.ts'
import { eventually } from './eventually.ts'
import type { TestTabs } from './tabs_window.ts'
import { newProfile } from './test_browser.ts'
import { startTestSite } from './test_site.ts'
import { TabsWindow } from './test_tabs.ts'

/**
 * There is no such variable in the test process. It may be used only inside functions that are
 * carried over into the window.
 */
declare const testTabs: TestTabs

/**
 * Built once and used by each `HistoryWindow.open` here, so the folder may go only after the last
 * test.
 */
const folder = await buildTestWindow('tests/tabs_window.ts')
after(() => rmSync(folder, { recursive: true }))

class HistoryWindow extends TabsWindow {
  /** The one in front, once it is there. */
  override async page(url: string): Promise<Page> {
    await this.until(url)
    return super.page(url)
  }

  /** Where the tab in front has been, the current entry in brackets, as the window shows it and the core stores it. */
  async history(origin: string): Promise<string> {
    const [shown, stored] = await this.run(async () => {
      const tab = testTabs.tabInFront()
      // The write has to be finished before the record is read, or the two lists could differ
      // merely because one is still on its way.
      await tab.navigation.stored.written()
      const record = await testTabs.tabServiceClient.getTab(tab.id)
      if (record.outcome !== 'success') throw new Error('the tab is not stored')
      // With entries /a, /b, /c and index 1 this gives '/a [/b] /c'. An undefined index puts
      // brackets round none.
      const print = (entries: readonly { url: string }[], current: number | undefined) =>
        entries.map(({ url }, index) => (index === current ? `[${url}]` : url)).join(' ')
      const { entries, currentIndex } = tab.state.history
      return [
        print(entries, currentIndex),
        print(record.value.navigationEntries, record.value.currentHistoryIndex),
      ]
    })
    // Whole addresses are compared first; only then is the site's origin cut away. The window's
    // own pages and other hosts stay written out in full.
    assert.equal(shown, stored)
    return shown.replaceAll(origin, '')
  }
}

/**
 * Takes the file's `after` where a test would pass its own context, so the window outlives the
 * single tests.
 */
const shared = await HistoryWindow.open({ after }, folder)

test('pages open windows as tabs beside them, and none without a click', async (t) => {
  // /front gets no answer until this is resolved, which leaves time to look at a tab whose address
  // is known and whose page is not there.
  const answer = Promise.withResolvers<string>()
  const site = await startTestSite(t, {
    '/': `<a id="front" href="/front" target="_blank">f</a><a id="behind" href="/behind">b</a><button onclick="window.open('about:blank').document.title='Made up'">b</button>`,
    '/front': (_, response) => {
      response.setHeader('content-type', 'text/html')
      void answer.promise.then((text) => response.end(text))
    },
  })
  await shared.load(site.url('/'))
  // The first line of the summary is the normal window: its kind, then the tabs' addresses in
  // order, with the front one in brackets. It is compared whole, so this test needs a window that
  // starts with a single tab.
  const tabs = () => shared.run(() => testTabs.summary()[0])
  const opener = await shared.page(site.url('/'))
  await opener.click('#behind', { button: 'middle' })
  await shared.run(() => testTabs.until(() => testTabs.summary()[0]?.includes('/behind')))
  assert.equal(await tabs(), `normal [${site.url('/')}] ${site.url('/behind')}`)

  await opener.click('#front')
  // A link's address is there before its page.
  const shown = () => shared.run(() => testTabs.addressText(testTabs.tabInFront().state))
  await shared.run(
    (url) => testTabs.until(() => testTabs.summary()[0]?.includes(`[${url}]`)),
    site.url('/front'),
  )
  assert.equal(await shown(), site.url('/front'))
  // The page calls `open` without a click, and the next summary must still count three tabs. Its
  // button closes the page itself, which brings the opener back to the front.
  answer.resolve('<script>open("/never")</script><button onclick="window.close()">c</button>')
  const front = await shared.page(site.url('/front'))
  assert.equal(await tabs(), `normal ${site.url('/')} ${site.url('/behind')} [${site.url('/front')}]`)
  await front.click('button')
  await shared.until(site.url('/'))

  await opener.click('button')
  await shared.run(() => testTabs.until(() => testTabs.tabInFront().page?.getUrl() === 'about:blank'))
  assert.equal(await tabs(), `normal ${site.url('/')} ${site.url('/behind')} [about:blank]`)
  // The opener's script sets the title separately from opening the tab, so the title gets a wait
  // of its own.
  await shared.run(() =>
    testTabs.until(() => testTabs.displayText(testTabs.tabInFront().state) === 'Made up'),
  )
  await shared.run(() => testTabs.closeTab(testTabs.tabInFront().id))
  await shared.until(site.url('/'))

  // Links opened to be read one after the other.
  await opener.click('#behind', { button: 'middle' })
  const [page, behind] = [site.url('/'), site.url('/behind')]
  // Waits for the whole line: one /behind is open already, so looking for that address alone would
  // succeed before the second tab has come.
  await shared.run(
    (all) => testTabs.until(() => testTabs.summary()[0] === all),
    `normal [${page}] ${behind} ${behind}`,
  )
  await shared.run(() => {
    const [window] = testTabs.store.get(testTabs.workspaceGraphProvider).windows
    return testTabs.activateTab(window?.tabIds[1] ?? '')
  })
  // The first of the two equal tabs is in front. Closing it brings its neighbour forward, and
  // closing that one leads back to the page both were opened from.
  for (const left of [`normal ${page} [${behind}]`, `normal [${page}]`]) {
    await shared.run(() => testTabs.closeTab(testTabs.tabInFront().id))
    assert.equal(await tabs(), left)
  }
})

test('a tab or window opened behind the others loads there', async (t) => {
  const site = await startTestSite(t, { '/tab': 'tab', '/one': 'one', '/two': 'two' })
  const opened = await shared.run(async (urls) => {
    // The first address goes into a tab of the present window, the other two together into a new
    // window, and neither takes the focus.
    const [tabUrl, ...windowUrls] = urls
    const { windowId } = testTabs.tabInFront().state
    const tab = await testTabs.openTab({ windowId, url: tabUrl, focus: false })
    const window = await testTabs.openWindow({ urls: windowUrls, focus: false })
    return [tab, window].map((result) => (result.outcome === 'success' ? result.value : ''))
  }, ['/tab', '/one', '/two'].map(site.url))
  for (const path of ['/tab', '/one', '/two']) {
    // The engine is asked instead of the list of tabs, since a tab can show an address before its
    // page is there.
    const page = await shared.browser.chromium.waitForTarget((target) => target.url() === site.url(path))
    assert.ok(page)
  }
  // Closed again so that the shared window goes on with the tabs it had before.
  await shared.run(async ([tabId = '', windowId = '']) => {
    await testTabs.closeTab(tabId)
    await testTabs.closeWindow(windowId)
  }, opened)
})

test("what a page draws as its icon is its tab's alone, until another page comes", async (t) => {
  const asked = Promise.withResolvers<ServerResponse>()
  // The script changes the icon's address every 300 ms. The counter in the SVG comment makes each
  // address new while the picture stays the same blue.
  const site = await startTestSite(t, {
    '/': `<link rel="icon" href="/icon"><a href="/file">file</a><script>
      const icon = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1 1"><path fill="%230080ff" d="M0 0h1v1H0z"/></svg>'
      let unread = 0
      setInterval(() => { document.querySelector('link').href = 'data:image/svg+xml,' + icon + '<!--' + unread++ + '-->' }, 300)
    </script>`,
    '/file': (_, response) => asked.resolve(response),
    '/plain': 'plain',
  })
  await shared.load(site.url('/'))
  await shared.run(() => testTabs.until(() => testTabs.tabInFront().state.favicon))
  // Decodes the icon's bytes and draws them on a single pixel: #0080ff must come out as red 0,
  // green 128, blue 255, fully opaque.
  const colour = await shared.run(async () => {
    const { favicon } = testTabs.tabInFront().state
    const image = await createImageBitmap(new Blob([favicon as Uint8Array<ArrayBuffer>]))
    const canvas = new OffscreenCanvas(1, 1).getContext('2d')
    canvas?.drawImage(image, 0, 0)
    return String(canvas?.getImageData(0, 0, 1, 1).data)
  })
  assert.equal(colour, '0,128,255,255')
  await (await shared.page(site.url('/'))).evaluate("document.querySelector('a').click()")
  const file = await asked.promise
  // The loading has to be seen before the answer goes out, or the test could pass without the tab
  // having tried to leave. A 204 brings no page, so the icon stays; /plain is another page with no
  // icon of its own, so there it goes.
  await shared.run(() => testTabs.until(() => testTabs.tabInFront().state.isLoading))
  file.writeHead(204).end()
  await shared.until(site.url('/'))
  assert.ok(await shared.run(() => testTabs.tabInFront().state.favicon))
  await shared.load(site.url('/plain'))
  assert.equal(await shared.run(() => testTabs.tabInFront().state.favicon), undefined)
})

test('a load that gives no page leaves the tab where it was, and a failure goes with its page', async (t) => {
  let isBroken = true
  // While `isBroken` holds, /shaky drops the connection once this promise is through: at once for
  // the first load, and for the reload only when the test allows it.
  let mayFail = Promise.resolve()
  const site = await startTestSite(t, {
    '/': 'here',
    '/empty': (_, response) => response.writeHead(204).end(),
    '/shaky': (request, response) =>
      isBroken ? mayFail.then(() => request.socket.destroy()) : response.end('there'),
  })
  // The wait is a second call into the window, so it counts on `load` having marked the tab as
  // loading by then. Otherwise it would end before anything had begun.
  const loadNothing = async () => {
    await shared.run((url) => testTabs.tabInFront().navigation.load({ url }), site.url('/empty'))
    await shared.run(() => testTabs.until(() => !testTabs.tabInFront().state.isLoading))
  }
  await shared.run(() => testTabs.tabInFront().navigation.showOwnPage('vexlan://home'))
  await loadNothing()
  assert.match(await shared.history(site.origin), /\[vexlan:\/\/home\]$/)
  await shared.load(site.url('/'))
  const start = await shared.history(site.origin)
  await loadNothing()
  await shared.until(site.url('/'))
  assert.equal(await shared.history(site.origin), start)
  // All three happen in one go, so the sleeping page has no time to come back before the next
  // address is asked for. As that address yields nothing, the tab must still arrive at the page it
  // slept on.
  await shared.run((url) => {
    const tab = testTabs.tabInFront()
    tab.putToSleep()
    tab.openPage()
    tab.navigation.load({ url })
  }, site.url('/empty'))
  await shared.until(site.url('/'))
  assert.equal(await shared.history(site.origin), start)

  const failure = () => shared.run(() => (testTabs.tabInFront().state.error as Error | undefined)?.message)
  await shared.load(site.url('/shaky'))
  assert.equal(await failure(), `ERR_EMPTY_RESPONSE (${site.url('/shaky')})`)
  const isSeenLoading = Promise.withResolvers<void>()
  // Holds the second failure back until the tab has been seen loading, so the error checked
  // afterwards belongs to the reload and is not left over from the first attempt.
  mayFail = isSeenLoading.promise
  await shared.run(() => testTabs.tabInFront().navigation.reload())
  await shared.run(() => testTabs.until(() => testTabs.tabInFront().state.isLoading))
  isSeenLoading.resolve()
  await shared.until(site.url('/shaky'))
  assert.equal(await failure(), `ERR_EMPTY_RESPONSE (${site.url('/shaky')})`)
  isBroken = false
  await shared.run(() => testTabs.tabInFront().navigation.reload({ fromOrigin: true }))
  await shared.run(() => testTabs.until(() => testTabs.tabInFront().state.error === undefined))
  await shared.until(site.url('/shaky'))
  assert.equal(await failure(), undefined)
  // `start` loses its brackets and gains one entry: '[/]' at its end becomes '/ [/shaky]'. One
  // load and two reloads have made a single step.
  assert.equal(await shared.history(site.origin), `${start.replace(/[[\]]/g, '')} [/shaky]`)
})

test('until a page is there, only the person changes the address that is shown', async (t) => {
  const site = await startTestSite(t, {
    '/': `<button id="go">go</button><button id="write">write</button><script>
      const dead = location.href.replace('127.0.0.1', 'localhost') + 'never'
      go.onclick = () => { location = dead }
      write.onclick = () => { open(dead).document.body.append('made up') }
    </script>`,
    '/never': () => {},
  })
  // The same server under another host name. The page's script builds the same address by adding
  // 'never' to its own, and a request for it is never answered.
  const dead = site.url('/never').replace('127.0.0.1', 'localhost')
  const address = () => shared.run(() => testTabs.addressText(testTabs.tabInFront().state))
  const untilLoading = () => shared.run(() => testTabs.until(() => testTabs.tabInFront().state.isLoading))
  await shared.load(site.url('/'))
  const page = await shared.page(site.url('/'))
  // A real click would be answered only when the page has gone.
  await page.evaluate("document.querySelector('#go').click()")
  await untilLoading()
  // The page's own wish to go elsewhere leaves the shown address alone. The same address asked for
  // through `load` shows at once, and stopping brings back that of the page still there.
  assert.equal(await address(), site.url('/'))
  await shared.run((url) => testTabs.tabInFront().navigation.load({ url }), dead)
  assert.equal(await address(), dead)
  await shared.run(() => testTabs.tabInFront().navigation.stop())
  assert.equal(await address(), site.url('/'))

  const opener = await shared.run(() => testTabs.tabInFront().id)
  // The script writes into a window whose address has not answered. What it made up must not stand
  // under that address, neither while it loads nor after a stop.
  await page.click('#write')
  await shared.run((id) => testTabs.until(() => testTabs.tabInFront().id !== id), opener)
  await untilLoading()
  assert.equal(await address(), 'about:blank')
  await shared.run(() => testTabs.tabInFront().navigation.stop())
  assert.equal(await address(), 'about:blank')
  await shared.run(() => testTabs.closeTab(testTabs.tabInFront().id))
})

test('a page that was stopped before it was there comes when it is loaded anew', async (t) => {
  // While this is true, requests are left hanging without an answer.
  let isSlow = false
  const site = await startTestSite(t, { '/': (_, response) => void (isSlow || response.end('there')) })
  await shared.load(site.url('/'))
  isSlow = true
  // Sleeping and opening again makes the tab fetch its page from scratch. Stopped in the middle of
  // that, it has no page, so the reload has to bring the entry itself.
  await shared.run(async () => {
    const tab = testTabs.tabInFront()
    tab.putToSleep()
    tab.openPage()
    await testTabs.until(() => tab.page?.isLoading())
    tab.navigation.stop()
  })
  isSlow = false
  await shared.run(() => testTabs.tabInFront().navigation.reload())
  await shared.until(site.url('/'))
})

test('a reload asks again for a first page that is slow to come', async (t) => {
  // The first request resolves this and gets no answer; only requests made once `answers` is true
  // do. Arriving therefore proves that the reload asked again and did not go on waiting for the
  // first request.
  const isAsked = Promise.withResolvers<void>()
  let answers = false
  const site = await startTestSite(t, {
    '/slow': (_, response) => {
      isAsked.resolve()
      if (answers) response.end('there')
    },
  })
  // The sleep takes the old page away, so /slow is the first page of a fresh view and not a step
  // from another.
  await shared.run((url) => {
    const tab = testTabs.tabInFront()
    tab.putToSleep()
    tab.navigation.load({ url })
  }, site.url('/slow'))
  await isAsked.promise
  answers = true
  await shared.run(() => testTabs.tabInFront().navigation.reload())
  await shared.until(site.url('/slow'))
})

test('another place in the same page is reached without a load, and one step back gives up a request', async (t) => {
  const site = await startTestSite(t, {
    '/': `<title>Here</title><button onclick="location = window.URL.createObjectURL(new Blob(['made up']))">b</button>`,
    '/slow': () => {},
  })
  await shared.load(site.url('/'))
  const start = await shared.history(site.origin)
  await shared.load(site.url('/#there'))
  assert.equal(await shared.history(site.origin), `${start.replace(/[[\]]/g, '')} [/#there]`)

  await shared.run((url) => testTabs.tabInFront().navigation.load({ url }), site.url('/slow'))
  await shared.run(() => testTabs.until(() => testTabs.tabInFront().page?.isLoading()))
  // The unanswered request is itself what this step takes back: the tab must stay at /#there and
  // not move on to the entry before it.
  await shared.run(() => testTabs.tabInFront().navigation.go(-1))
  await shared.until(site.url('/#there'))
  assert.equal(await shared.run(() => testTabs.displayText(testTabs.tabInFront().state)), 'Here')

  // What a script has made up is no entry, and yet there is a way back from it.
  await (await shared.page(site.url('/#there'))).click('button')
  // Only once it is there: until then the step back would start from the page before.
  await shared.run(() =>
    testTabs.until(() => {
      const { state, page } = testTabs.tabInFront()
      return !state.isLoading && page?.getUrl()?.startsWith('blob:')
    }),
  )
  await shared.run(() => testTabs.tabInFront().navigation.go(-1))
  await shared.until(site.url('/#there'))
  assert.equal(await shared.history(site.origin), `${start.replace(/[[\]]/g, '')} [/#there]`)
})

test('who presses a file on a page that has only just come stays there', async (t) => {
  const site = await startTestSite(t, {
    '/': '<a href="/file">file</a>',
    '/file': (_, response) => void isSeenLoading.promise.then(() => response.writeHead(204).end()),
  })
  // The handler above uses this although it is declared later. That works because the handler runs
  // only when /file is asked for.
  const isSeenLoading = Promise.withResolvers<void>()
  const hasEnded = Promise.withResolvers<void>()
  await shared.run(() => testTabs.tabInFront().navigation.showOwnPage('vexlan://home'))
  // Each read of the engine's list is held until `hasEnded` and then passed on to the method kept
  // here. So the file's empty answer comes and goes before the tab can have caught up with its new
  // page. The mock ends with the test.
  const { read } = ViewHistory.prototype
  t.mock.method(ViewHistory.prototype, 'read', async function (this: ViewHistory) {
    await hasEnded.promise
    return read.call(this)
  })
  await shared.run((url) => {
    const { navigation } = testTabs.tabInFront()
    navigation.load({ url })
    return testTabs.until(() => navigation.hasArrived && !testTabs.tabInFront().state.isLoading)
  }, site.url('/'))
  const page = await (
    await shared.browser.chromium.waitForTarget((each) => each.url() === site.url('/'))
  ).asPage()
  await page.evaluate(() => document.querySelector('a')?.click())
  await shared.run(() => testTabs.until(() => testTabs.tabInFront().state.isLoading))
  isSeenLoading.resolve()
  await shared.run(() => testTabs.until(() => !testTabs.tabInFront().state.isLoading))
  hasEnded.resolve()
  // The held reads may finish now, and the history means something only after them: home, then the
  // page in front, and no trace of /file.
  await shared.run(() => testTabs.tabInFront().navigation.catchingUp)
  assert.match(await shared.history(site.origin), /vexlan:\/\/home \[\/\]$/)
})

test('a step back from a page that has only just come leads to the one before it', async (t) => {
  const site = await startTestSite(t, { '/before': 'before', '/here': 'here', '/next': 'next' })
  await shared.load(site.url('/before'))
  await shared.load(site.url('/here'))
  await shared.run((url) => {
    const { id, navigation } = testTabs.tabInFront()
    // The window hears of the page before it can know the engine's new list.
    const arrived = new Promise((resolve) => {
      for (const page of document.querySelectorAll('controlledframe'))
        page.addEventListener('loadcommit', resolve)
    })
    navigation.load({ url })
    return arrived.then(() => testTabs.goBackInTab(id))
  }, site.url('/next'))
  await shared.until(site.url('/here'))
  // /next stays as a step forward. Had the step been counted from the old list, the tab would have
  // ended at /before.
  assert.match(await shared.history(site.origin), / \/before \[\/here\] \/next$/)
})

test('no page holds people by leading them forward again', async (t) => {
  // /moves goes on to /end by itself after loading. /holds adds nine entries for /end and another
  // at each step back. In both cases a single step back from /end must reach the page with the
  // links.
  const site = await startTestSite(t, {
    '/': '<a id="moves" href="/moves">m</a><a id="holds" href="/holds">h</a>',
    '/moves': '<script>onload = () => setTimeout(() => { location = "/end" })</script>',
    '/holds': `<script>
      const hold = () => history.pushState({}, '', '/end')
      for (let step = 0; step < 9; step++) hold()
      addEventListener('popstate', hold)
    </script>`,
    '/end': 'end',
  })
  await shared.load(site.url('/'))
  for (const link of ['#moves', '#holds']) {
    await (await shared.page(site.url('/'))).click(link)
    await shared.until(site.url('/end'))
    await shared.run(() => testTabs.tabInFront().navigation.go(-1))
    await shared.until(site.url('/'))
  }
})

test('a host typed without a scheme is reached without encryption when it has none, as one step', async (t) => {
  const site = await startTestSite(t, { '/': 'plain' })
  await shared.run((url) => {
    const { navigation } = testTabs.tabInFront()
    // Only the first 'http' is replaced, so host and port stay the same. The site does not speak
    // https there, which leaves the fallback to be used.
    navigation.load({ url: url.replace('http', 'https'), fallbackUrl: url })
  }, site.url('/'))
  await shared.until(site.url('/'))
  // The failed attempt may leave nothing behind: the list ends with the plain address, and https
  // occurs nowhere in it.
  assert.match(await shared.history(site.origin), /[^ ]+ \[\/\]$/)
  assert.doesNotMatch(await shared.history(site.origin), /https/)
})

test('a server that is silent where encryption is expected is asked without it', async (t) => {
  const site = await startTestSite(t, { '/': 'plain' })
  // Stands in front of the test site. A caller whose first byte is 22 counts as encrypted and is
  // left without answer or error, on an open connection; others are passed through to the site.
  const server = createServer((caller) => {
    caller
      .on('error', () => {})
      .once('data', (first) => {
        const isEncrypted = (first as Buffer)[0] === 22
        if (isEncrypted) return
        const way = connect(site.port, '127.0.0.1').on('error', () => caller.destroy())
        // These bytes have already been taken from the stream by the listener, so piping alone
        // would lose the start of the request.
        way.write(first)
        caller.pipe(way).pipe(caller)
      })
  }).listen(0, '127.0.0.1')
  t.after(() => server.close())
  // Port 0 lets the system choose, so the real port can be read only once the server is listening.
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  await shared.run((host) => {
    const { navigation } = testTabs.tabInFront()
    navigation.load({ url: `https://${host}`, fallbackUrl: `http://${host}` })
  }, `127.0.0.1:${port}/`)
  await shared.until(`http://127.0.0.1:${port}/`)
})

test('who turns round in a tab that has slept gets the page that was there', async (t) => {
  const waiting = new Map<string, () => void>()
  const arrivalOf = (path: string) => new Promise<void>((resolve) => waiting.set(path, resolve))
  // A path in `waiting` is reported and left unanswered; others are answered with their own name.
  // Entries are not removed, so a path is silent for good from its first `arrivalOf`: /before
  // answers the first load, but not the later step back.
  const answerUnlessAwaited = (path: string) => (_: unknown, response: ServerResponse) => {
    if (waiting.has(path)) waiting.get(path)?.()
    else response.end(path)
  }
  const site = await startTestSite(t, {
    '/before': answerUnlessAwaited('/before'),
    '/here': 'here',
    '/never': answerUnlessAwaited('/never'),
  })
  await shared.load(site.url('/before'))
  // With the old view gone, a step back to /before has to ask the server again, and that gives the
  // test a request to turn round in.
  await shared.run(() => testTabs.tabInFront().putToSleep())
  await shared.load(site.url('/here'))
  const start = await shared.history(site.origin)
  const isAsked = arrivalOf('/before')
  await shared.run(() => testTabs.tabInFront().navigation.go(-1))
  await isAsked
  await shared.run(() => testTabs.tabInFront().navigation.go(1))
  await shared.until(site.url('/here'))

  // The same turn once more, this time away from a new address and backwards. In the end the
  // history must equal `start`, with no sign of either unanswered request.
  await shared.run(() => testTabs.tabInFront().putToSleep())
  const isAskedToo = arrivalOf('/never')
  await shared.run((url) => testTabs.tabInFront().navigation.load({ url }), site.url('/never'))
  await isAskedToo
  await shared.run(() => testTabs.tabInFront().navigation.go(-1))
  await shared.until(site.url('/here'))
  assert.equal(await shared.history(site.origin), start)
})

test('an address asked for while another page is just arriving is reached', async (t) => {
  const site = await startTestSite(t, { '/first': 'first', '/second': 'second' })
  // Forty rounds with pauses from 0 to 117 ms move the second request across the moment in which
  // the first page arrives, wherever that falls on a given machine.
  for (let waitedMs = 0; waitedMs < 120; waitedMs += 3) {
    await shared.run((url) => testTabs.tabInFront().navigation.load({ url }), site.url('/first'))
    await new Promise((resolve) => setTimeout(resolve, waitedMs))
    await shared.load(site.url('/second'))
  }

  // Of a new tab's first page the engine may tell only when the next one has been asked for.
  for (let waitedMs = 0; waitedMs < 120; waitedMs += 10) {
    const opened = await shared.run(async (url) => {
      const { windowId } = testTabs.tabInFront().state
      const tab = await testTabs.openTab({ windowId, url, focus: true })
      return tab.outcome === 'success' ? tab.value : ''
    }, site.url('/first'))
    await new Promise((resolve) => setTimeout(resolve, waitedMs))
    await shared.load(site.url('/second'))
    // Gives the tab's addresses joined by commas. '…/first,…/second' and '…/second' alone both
    // pass, but /second has to come last and /first at most once.
    const steps = () =>
      shared.run(
        (id) =>
          testTabs
            .findTab(id)
            ?.state.history.entries.map(({ url }) => url)
            .join(),
        opened,
      )
    // The engine itself forgets a page that was left before it was there.
    await eventually(steps, /^([^,]+first,)?[^,]+second$/)
    await shared.run((id) => testTabs.closeTab(id), opened)
  }
})

test('an address entered right as the page before it comes is searched for where there is no such host', async (t) => {
  const site = await startTestSite(t, { '/before': 'before', '/search': 'found' })
  await shared.run(
    (before, search) => {
      const { navigation } = testTabs.tabInFront()
      // No host can exist under .invalid, so this load has to end at the search address.
      const enter = () => void navigation.load({ url: 'https://plan.invalid/', searchUrl: search })
      // Capturing on the document runs this before listeners on the page's own element. `once`
      // matters too: the commit of the search page would otherwise enter the address again.
      document.addEventListener('loadcommit', enter, { capture: true, once: true })
      navigation.load({ url: before })
    },
    site.url('/before'),
    site.url('/search'),
  )
  await shared.until(site.url('/search'))
})

test('nothing of a closed page stays in the window', async (t) => {
  const site = await startTestSite(t, { '/': 'a page' })
  const { window } = shared.browser
  const closedPages = async () => {
    // The prototype is taken from a page in the document, so one must be loaded before this is
    // called. `queryObjects` then finds all living objects of that kind, and those no longer
    // connected are what closed tabs have left.
    const kind = await window.evaluateHandle(() =>
      Object.getPrototypeOf(document.querySelector('controlledframe')),
    )
    const found = await window.queryObjects(kind)
    const count = await found.evaluate(
      (pages) => (pages as unknown as Element[]).filter(({ isConnected }) => !isConnected).length,
    )
    // A list that is held keeps every page in it alive.
    await found.dispose()
    return count
  }
  await shared.load(site.url('/'))
  // Each round has its own query, so `until` cannot mistake the page left in front for the new
  // one.
  for (let count = 0; count < 3; count++) {
    await shared.run(
      (url) => {
        const { windowId } = testTabs.tabInFront().state
        return testTabs.openTab({ windowId, url, focus: true })
      },
      site.url(`/?${count}`),
    )
    await shared.until(site.url(`/?${count}`))
    await shared.run(() => testTabs.closeTab(testTabs.tabInFront().id))
    await shared.until(site.url('/'))
  }
  // Memory is given back in its own time, so the count is asked for repeatedly until it is 0.
  await eventually(closedPages, 0)
})

test('two hundred quick steps are stored as they are shown', async (t) => {
  const site = await startTestSite(t, { '/': 'start' })
  // The engine does not let one site make all of them at once.
  for (const url of [site.url('/'), site.url('/').replace('127.0.0.1', 'localhost')]) {
    await shared.load(url)
    const page = await shared.page(url)
    await page.evaluate(async () => {
      // Steps 1 to 4 set #1 to #4, step 5 goes back to #3, and step 6 sets #6, which drops #4. The
      // list thus grows and is cut in turn, 119 times per address. Each step waits for its
      // `hashchange`, with the listener set before the step is made.
      for (let step = 1; step < 120; step++) {
        const arrived = new Promise((resolve) => addEventListener('hashchange', resolve, { once: true }))
        if (step % 5 === 0) history.back()
        else location.hash = String(step)
        await arrived
      }
      location.hash = 'end'
    })
    await shared.until(`${url}#end`)
    // The end of the list is matched here; that all of it was stored as shown is asserted within
    // `history`.
    assert.match(await shared.history(site.origin), /\[[^ ]*\/#end\]$/)
  }
})

test('what a page tells without end is cut, and an endless address is none to come back to', async (t) => {
  const site = await startTestSite(t, { '/': '<link rel="icon" href="data:,">', '/next': 'next' })
  await shared.load(site.url('/'))
  const start = await shared.history(site.origin)
  const page = await shared.page(site.url('/'))
  const steps = await page.evaluate(() => {
    document.title = `T${'x'.repeat(50_000_000)}`
    document.querySelector('link')?.setAttribute('href', `data:image/png;base64,${'A'.repeat(50_000_000)}`)
    // The first four characters, such as '#7-y' or '#12-', tell the steps apart. A change that
    // does not take hold leaves the former address standing and adds nothing, so the size counts
    // those that did.
    const reached = new Set<string>()
    for (let step = 0; step < 20; step++) {
      history.pushState({}, '', `/#${step}-${'y'.repeat(1_000_000)}`)
      reached.add(location.hash.slice(0, 4))
    }
    return reached.size
  })
  // The engine needs up to a second for each, and can do nothing else meanwhile.
  assert.ok(steps > 0 && steps < 10, String(steps))
  const [title, url] = await shared.run(async () => {
    await testTabs.until(() => testTabs.displayText(testTabs.tabInFront().state).startsWith('Tx'))
    await testTabs.until(() => testTabs.tabInFront().state.url)
    const { state } = testTabs.tabInFront()
    return [testTabs.displayText(state).length, state.url?.length]
  })
  // The title is cut to 500 characters, while the current address is kept at its full length. The
  // history takes no entry for it, so it still equals `start`, and the next page follows directly
  // on '/'.
  assert.deepEqual([title, Number(url) > 1_000_000], [500, true])
  assert.equal(await shared.history(site.origin), start)
  await shared.load(site.url('/next'))
  assert.match(await shared.history(site.origin), / \/ \[\/next\]$/)
})

/**
 * /b is reached by a link and by a redirect, and /a by a script that replaces its own page.
 * Neither /redirect nor /replaces may turn up in a history.
 */
const pages = {
  '/a': '<title>Page A</title><a id="link" href="/b">b</a><a id="redirect" href="/redirect">r</a>',
  '/b': '<title>Page B</title><a id="fragment" href="#part">p</a><a id="script" href="/replaces">s</a>',
  '/redirect': (_: unknown, response: import('node:http').ServerResponse) =>
    void response.writeHead(302, { location: '/b' }).end(),
  '/replaces': '<script>location.replace("/a")</script>',
}

test('the way back leads through links, redirects, fragments and steps of scripts, also after a restart', async (t) => {
  const site = await startTestSite(t, pages)
  const profile = newProfile()
  // Another program has handed over an address before the workspace was there.
  const window = await HistoryWindow.open(t, folder, { profile, urls: [site.url('/b')] })
  await window.until(site.url('/b'))
  const windows = await window.run(() => testTabs.summary())
  assert.deepEqual(windows, [`normal vexlan://home [${site.url('/b')}]`, 'private'])
  // Closing the tab that was handed over leaves the one with the home page, where the history
  // followed below begins.
  await window.run(() => testTabs.closeTab(testTabs.tabInFront().id))

  await window.load(site.url('/a'))
  await (await window.page(site.url('/a'))).click('#redirect')
  await (await window.page(site.url('/b'))).click('#fragment')
  const fragment = await window.page(site.url('/b#part'))
  await fragment.evaluate(() => history.pushState({}, '', '/pushed'))
  await (await window.page(site.url('/pushed'))).click('#script')
  await window.until(site.url('/a'))
  assert.equal(await window.history(site.origin), 'vexlan://home /a /b /b#part /pushed [/a]')

  const go = (steps: -1 | 1) => window.run((count) => testTabs.tabInFront().navigation.go(count), steps)
  // Each step is awaited before the next. Back, back, forward and back end at /b#part, with
  // entries on both sides, so the restart has to restore the position as well as the list.
  await go(-1)
  await window.until(site.url('/pushed'))
  await go(-1)
  await window.until(site.url('/b#part'))
  await go(1)
  await window.until(site.url('/pushed'))
  await go(-1)
  await window.until(site.url('/b#part'))
  assert.equal(await window.history(site.origin), 'vexlan://home /a /b [/b#part] /pushed /a')

  // Closed before the same profile is opened again, so the second window can know the history only
  // from what was stored.
  await window.browser.close()
  const again = await HistoryWindow.open(t, folder, { profile })
  await again.until(site.url('/b#part'))
  assert.equal(await again.history(site.origin), 'vexlan://home /a /b [/b#part] /pushed /a')
  const goAgain = (steps: -1 | 1) => again.run((count) => testTabs.tabInFront().navigation.go(count), steps)
  await goAgain(-1)
  await again.until(site.url('/b'))
  await goAgain(-1)
  await again.until(site.url('/a'))
  await goAgain(1)
  await again.until(site.url('/b'))
  assert.equal(await again.history(site.origin), 'vexlan://home /a [/b] /b#part /pushed /a')
  await goAgain(-1)
  // Following a link cuts off everything ahead, even though its address equals that of the next
  // entry: /b#part, /pushed and the last /a are gone afterwards.
  await (await again.page(site.url('/a'))).click('#link')
  await again.until(site.url('/b'))
  assert.equal(await again.history(site.origin), 'vexlan://home /a [/b]')
  await goAgain(-1)
  await again.until(site.url('/a'))
  // Leads from a web page to the window's own home page, and the step after it has to find the way
  // forward to /a again.
  await goAgain(-1)
  await eventually(() => again.history(site.origin), '[vexlan://home] /a /b')
  await goAgain(1)
  await again.until(site.url('/a'))
})
