import assert from 'node:assert/strict'
import { rmSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { after, test } from 'node:test'
import { setTimeout as pause } from 'node:timers/promises'
import { buildTestWindow } from './build_test_window.ts'
import { eventually } from './eventually.ts'
import type { TestLifecycle } from './page_lifecycle_window.ts'
import type { TestTabs } from './tabs_window.ts'
import { newProfile } from './test_browser.ts'
import { startTestSite } from './test_site.ts'
import { TimedWindow } from './timed_window.ts'

declare const testTabs: TestTabs
declare const testLifecycle: TestLifecycle

const folder = await buildTestWindow('tests/page_lifecycle_window.ts')
after(() => rmSync(folder, { recursive: true }))

class AnsweredWindow extends TimedWindow {
  async send(form: string, answer: string): Promise<string> {
    const tab = await this.openTab(form)
    await this.type(form, 'Ada')
    await this.untilStored(tab, 'Ada')
    await (await this.page(form)).click('button')
    await this.until(answer)
    return tab
  }

  async untilKept(tabId: string, text: string): Promise<void> {
    const isKept = async () =>
      (await this.browser.core.askAnswers('read', { tabId, place: 1 }))?.text.includes(text)
    await eventually(isKept, true)
  }

  async go(steps: -1 | 1): Promise<void> {
    await this.run(async (by) => {
      const { navigation, state } = testTabs.tabInFront()
      const { currentIndex = 0 } = state.history
      const place = currentIndex + by
      // Until the engine has told of it, the page is no step that anybody could leave.
      await testTabs.until(() => testTabs.tabInFront().state.history.entries[currentIndex]?.engineId)
      navigation.go(by)
      await testTabs.until(() => {
        const { history, isLoading } = testTabs.tabInFront().state
        return history.currentIndex === place && !isLoading && navigation.hasArrived
      })
    }, steps)
  }

  async text(url: string): Promise<string> {
    return (await this.page(url)).evaluate(() => document.querySelector('p, button')?.textContent ?? '')
  }
}

test('the answer to a form is there after a power cut, reloads and steps, as it was, and nobody is asked for it', async (t) => {
  const asked: string[] = []
  const answer =
    (text: string) =>
    ({ method, url }: IncomingMessage, response: ServerResponse) => {
      asked.push(`${method} ${url}`)
      if (method === 'GET')
        return void response
          .writeHead(200, { 'content-type': 'text/html' })
          .end('<form method="post"><input><button>Send</button></form>')
      const page = `<meta charset="utf-8"><p id="text">${text}</p><script>text.append('!')</script><script nonce="a">
        text.append(document.cookie.includes('seen=no') ? ' new' : ' kept')
        document.cookie = 'seen='
      </script>`
      response
        .writeHead(200, {
          'content-type': 'text/html',
          'content-length': Buffer.byteLength(page),
          'content-security-policy': "script-src 'nonce-a'",
          'set-cookie': 'seen=no; max-age=1000',
        })
        .end(page)
    }
  const site = await startTestSite(t, {
    '/form': ({ headers }, response) =>
      void response
        .writeHead(200, { 'content-type': 'text/html' })
        .end(
          `<form method="post" action="http://127.0.0.1:${headers.host?.split(':')[1]}/sent"><input><button>Send</button></form>`,
        ),
    '/sent': answer('No. 984 谢谢'),
    '/same': answer('No. 985'),
    '/next': 'next',
  })
  const profile = newProfile()
  const window = await AnsweredWindow.open(t, folder, { profile })
  const form = site.url('/form').replace('127.0.0.1', 'localhost')
  const sent = await window.send(form, site.url('/sent'))
  await window.untilKept(sent, 'No. 984')
  const same = await window.openTab(site.url('/same'))
  await (await window.page(site.url('/same'))).click('button')
  await window.untilKept(same, 'No. 985')
  await window.killAll()
  assert.deepEqual(asked.splice(0), ['POST /sent', 'GET /same', 'POST /same'])

  const again = await AnsweredWindow.open(t, folder, { profile })
  await again.untilLoaded(same)
  assert.equal(await again.text(site.url('/same')), 'No. 985 kept')
  await again.go(-1)
  await eventually(() => again.text(site.url('/same')), 'Send')
  assert.deepEqual(asked.splice(0), ['GET /same'])
  await again.go(1)
  await eventually(() => again.text(site.url('/same')), 'No. 985 kept')

  await again.showTab(sent)
  const isThere = () => eventually(() => again.text(site.url('/sent')), 'No. 984 谢谢 kept')
  await isThere()
  const before = await again.page(site.url('/sent'))
  await before.evaluate(() => document.querySelector('p')?.remove())
  await again.run(() => testTabs.tabInFront().navigation.reload())
  await isThere()
  await again.load(site.url('/next'))
  await again.go(-1)
  await isThere()
  assert.deepEqual(asked, [])
})

test('an answer is kept in a tab of its own, in older letters and without a length, and an endless one shows at once', async (t) => {
  const page = (charset: string, thanks: string) =>
    Buffer.concat([
      Buffer.from(`<!doctype html><meta charset="${charset}"><p id="text">No. 984 `),
      Buffer.from(thanks, 'hex'),
      Buffer.from(`</p><script>text.append('!')</script><noscript>no scripts</noscript>`),
    ])
  const inGbk = page('gbk', 'd0bbd0bb')
  const answers = [
    { target: '_blank', bytes: inGbk, length: inGbk.length },
    { target: '_blank', bytes: inGbk },
    { target: '_self', bytes: inGbk },
    { target: '_blank', bytes: page('utf-8', 'e8b0a2e8b0a2') },
  ]
  let asked = 0
  const pages = answers.flatMap(({ target, bytes, length }, index) => [
    [
      `/form/${index}`,
      `<form method="post" target="${target}" action="/${index}"><input><button>Send</button></form>`,
    ],
    [
      `/${index}`,
      async (_: IncomingMessage, response: ServerResponse) => {
        asked++
        response.writeHead(200, { 'content-type': 'text/html', ...(length && { 'content-length': length }) })
        response.write(bytes.subarray(0, 60))
        await pause(300)
        response.end(bytes.subarray(60))
      },
    ],
  ])
  const site = await startTestSite(t, {
    ...Object.fromEntries(pages),
    '/many': '<form method="post" target="_blank" action="/endless"><button>Send</button></form>',
    '/endless': (_, response) =>
      void response.writeHead(200, { 'content-type': 'text/html' }).write('<p>1 of many</p>'),
  })
  const profile = newProfile()
  const window = await AnsweredWindow.open(t, folder, { profile })
  const tabs: string[] = []
  for (const index of answers.keys()) {
    await window.send(site.url(`/form/${index}`), site.url(`/${index}`))
    const [tabId, place] = await window.run(() => {
      const { id, state } = testTabs.tabInFront()
      return [id, state.history.currentIndex ?? 0] as const
    })
    tabs.push(tabId)
    const text = async () => (await window.browser.core.askAnswers('read', { tabId, place }))?.text ?? ''
    await eventually(async () => (await text()).includes('No. 984 谢谢'), true)
  }
  await window.openTab(site.url('/many'))
  await (await window.page(site.url('/many'))).click('button')
  await eventually(() => window.text(site.url('/endless')), '1 of many')
  await window.killAll()
  assert.equal(asked, 4)

  const again = await AnsweredWindow.open(t, folder, { profile })
  for (const [index, tabId] of tabs.entries()) {
    await again.showTab(tabId)
    await eventually(() => again.text(site.url(`/${index}`)), 'No. 984 谢谢!')
    const letters = await (await again.page(site.url(`/${index}`))).evaluate(() => document.characterSet)
    assert.equal(letters, index < 3 ? 'GBK' : 'UTF-8')
  }
  assert.equal(asked, 4)
})

test('Back from the answer to a form in a tab of its own leaves the tab there, though the answer be still to come', async (t) => {
  const asked = Promise.withResolvers<void>()
  const late = Promise.withResolvers<void>()
  const site = await startTestSite(t, {
    '/order': `<form method="post" target="_blank" action="/sent"><button>Order</button></form>
      <form method="post" target="_blank" action="/late"><button id="late">Order</button></form>
      <a href="/more" target="_blank">more</a>`,
    '/sent': 'No. 984',
    '/late'(_, response) {
      asked.resolve()
      void late.promise.then(() => response.end('No. 985'))
    },
    '/more': 'more',
  })
  const window = await AnsweredWindow.open(t, folder)
  const order = await window.openTab(site.url('/order'))
  const page = await window.page(site.url('/order'))
  const comeBackFrom = async (button: string, there: () => Promise<unknown>) => {
    await page.click(button)
    await there()
    return window.run(async (opener) => {
      await testTabs.until(() => testTabs.tabInFront().id !== opener)
      const { id } = testTabs.tabInFront()
      await testTabs.goBackInTab(id)
      await testTabs.until(() => testTabs.tabInFront().id === opener)
      return testTabs.findTab(id) !== undefined
    }, order)
  }
  assert.equal(await comeBackFrom('button', () => window.until(site.url('/sent'))), true)
  assert.equal(await comeBackFrom('#late', () => asked.promise), true)
  late.resolve()
  assert.equal(await comeBackFrom('a', () => window.until(site.url('/more'))), false)
})

const mail = (subject = '', account = '', code = '') =>
  `<title>Mail</title><form method="post"><input name="subject" value="${subject}"><input name="account" value="${account}">
    <input name="otp" value="${code}"><input type="checkbox" name="receipt" ${subject && 'checked'}>
    <select name="priority" onchange="document.title = 'sent again'"><option>normal<option ${subject && 'selected'}>high</select>
    <button>Send</button></form>`

test('a mail that has moved to a tab of its own, in a page that may not be kept, is back after a power cut', async (t) => {
  const headers = { 'content-type': 'text/html', 'cache-control': 'no-store' }
  const own = ({ method }: IncomingMessage, response: ServerResponse) =>
    void response
      .writeHead(200, headers)
      .end(method === 'POST' ? mail('Lunch', 'DE89 3704', '123456') : mail())
  const encodings = ['application/x-www-form-urlencoded', 'multipart/form-data']
  const begun = (encoding: string, index: number) => [
    `/${index}`,
    mail().replace('<form', `<form target="_blank" enctype="${encoding}" action="/own/${index}"`),
  ]
  const site = await startTestSite(t, {
    ...Object.fromEntries(encodings.map(begun)),
    '/own/0': own,
    '/own/1': own,
  })
  const profile = newProfile()
  const window = await AnsweredWindow.open(t, folder, { profile })
  const tabs: string[] = []
  for (const index of encodings.keys()) {
    await window.openTab(site.url(`/${index}`))
    await window.type(site.url(`/${index}`), 'Lunch')
    const page = await window.page(site.url(`/${index}`))
    await page.type('[name=otp]', '123456')
    await page.click('button')
    await window.until(site.url(`/own/${index}`))
    const tab = await window.run(() => testTabs.tabInFront().id)
    await window.untilStored(tab, 'Lunch')
    const stored = await window.run((id) => testLifecycle.storedState(id), tab)
    assert.doesNotMatch(stored, /DE89|123456/)
    tabs.push(tab)
  }
  await window.killAll()

  const again = await AnsweredWindow.open(t, folder, { profile })
  for (const [index, tab] of tabs.entries()) {
    await again.showTab(tab)
    const page = await again.page(site.url(`/own/${index}`))
    const entered = () =>
      page.evaluate(() => {
        const fields = [...document.querySelectorAll('input, select')] as HTMLInputElement[]
        return [
          ...fields.map(({ type, checked, value }) => (type === 'checkbox' ? checked : value)),
          document.title,
        ]
      })
    await eventually(entered, ['Lunch', '', '', true, 'high', 'Mail'])
  }
})

test('what a server has refused and then taken does not stand in its next empty form', async (t) => {
  let isRefused = true
  const site = await startTestSite(t, {
    '/': mail().replace('<form', '<form action="/sent"'),
    '/sent': (_, response) => {
      response
        .writeHead(200, { 'content-type': 'text/html', 'cache-control': 'no-store' })
        .end(mail(isRefused ? 'Lunch' : ''))
      isRefused = false
    },
  })
  const window = await AnsweredWindow.open(t, folder)
  const tab = await window.openTab(site.url('/'))
  await window.type(site.url('/'), 'Lunch')
  await window.untilStored(tab, 'Lunch')
  await (await window.page(site.url('/'))).click('button')
  await window.until(site.url('/sent'))
  const subject = async () => (await window.page(site.url('/sent'))).$eval('input', ({ value }) => value)
  await eventually(subject, 'Lunch')
  await window.untilStored(tab, '"isSent":true')
  await window.go(-1)
  await (await window.page(site.url('/'))).click('button')
  await window.until(site.url('/sent'))
  await eventually(subject, '')
  // By then whatever was kept of it has been given back.
  await window.run(() => testTabs.tabInFront().navigation.stored.written())
  await window.type(site.url('/sent'), 'Tea')
  await window.untilStored(tab, 'Tea')
  assert.equal(await subject(), 'Tea')
})

test('a page that shows a refused card again is not kept', async (t) => {
  const site = await startTestSite(t, {
    '/pay': mail().replace('<form', '<form action="/refused"'),
    '/refused': `<p>Refused</p><form><input value="Ada"><input name="number" value="4111 1111 1111 1111"></form>`,
    '/gift': mail().replace('<form', '<form action="/thanks"'),
    '/thanks': '<p>Thanks</p><form><input value="Ada"></form>',
  })
  const window = await AnsweredWindow.open(t, folder)
  const refused = await window.send(site.url('/pay'), site.url('/refused'))
  const taken = await window.send(site.url('/gift'), site.url('/thanks'))
  await window.untilKept(taken, 'Thanks')
  assert.equal(await window.browser.core.askAnswers('read', { tabId: refused, place: 1 }), undefined)
})
