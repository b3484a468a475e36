import assert from 'node:assert/strict'
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { join } from 'node:path'
import { type TestContext, test } from 'node:test'
import type { Page } from 'puppeteer-core'
import type { Browser } from '../host/browser.ts'
import { eventually } from './eventually.ts'
import { pressKey } from './person_keys.ts'
import { addHosts, drawn, filesNaming, newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

const phone = { width: 430, height: 930 }
const attachment = (name: string) => ({ 'content-disposition': `attachment; filename="${name}"` })

const press = (window: Page, key: string) =>
  window.locator(`[data-testid^="${key}"]:not([inert] *, [aria-disabled="true"])`).click()
const filesOf = ({ profile }: Browser) => join(profile.folder, 'downloads')
const names = (browser: Browser) =>
  readdirSync(filesOf(browser))
    .filter((name) => !name.startsWith('.'))
    .sort()

async function untilFile(browser: Browser, name: string): Promise<string> {
  const path = join(filesOf(browser), name)
  while (!existsSync(path)) await new Promise((resolve) => setTimeout(resolve, 10))
  // Its name is taken before it has its content.
  while (readFileSync(path).length === 0) await new Promise((resolve) => setTimeout(resolve, 10))
  return readFileSync(path, 'utf8')
}

async function pageOf({ chromium }: Browser, url: string): Promise<Page> {
  const page = await (await chromium.waitForTarget((target) => target.url() === url)).asPage()
  await drawn(page)
  return page
}

const acceptKey = 'browser-download-confirm-accept'
const accept = (window: Page) =>
  window.locator(`[data-testid="${acceptKey}"]:not([aria-disabled], [inert] *)`).click()

test('a file arrives under the name shown, with one request, wherever its page has gone meanwhile', async (t) => {
  const requests: string[] = []
  const answer =
    (name: string) =>
    ({ method, headers }: IncomingMessage, response: ServerResponse) => {
      const isFirst = !requests.some((request) => request.endsWith(name))
      requests.push(`${method} ${name}`)
      if (!isFirst || !headers.cookie?.includes('login=1')) return response.writeHead(410).end()
      response.writeHead(200, attachment(name)).end(`content of ${name}`)
      return undefined
    }
  const site = await startTestSite(t, {
    '/': (_, response) => {
      response.writeHead(200, { 'content-type': 'text/html', 'set-cookie': 'login=1' })
      response.end(`<title>Files</title><a id="once" href="/once">x</a><a id="new" href="/new" target="_blank">x</a>
        <form method="post" action="/form"><button id="form">x</button></form>
        <a id="first" href="/first" download="first.bin">x</a>
        <a id="second" href="/second" download="second.bin">x</a>
        <button id="blob" onclick="const link = document.createElement('a'); link.download = 'made.txt'
          link.href = window.URL.createObjectURL(new Blob(['made here'])); link.click()">x</button>`)
    },
    '/next': '<title>Next</title>',
    '/first': (_, response) => response.end('first'),
    '/second': (_, response) => response.end('second'),
    '/once': answer('once.txt'),
    '/new': answer('new.txt'),
    '/form': answer('form.txt'),
  })
  const browser = await openTestBrowser(t, { size: phone, urls: [site.url('/')] })
  const { window } = browser
  const page = await pageOf(browser, site.url('/'))
  await page.click('#once')
  await window.waitForSelector('::-p-text(once.txt)')
  await page.evaluate(() => location.assign('/next'))
  await page.waitForFunction(() => document.title === 'Next')
  await accept(window)
  assert.equal(await untilFile(browser, 'once.txt'), 'content of once.txt')
  await window.waitForSelector('[role="status"] ::-p-text(“once.txt” has been downloaded)')

  // Whoever opens a menu now presses its rows, and not the notice that lies there.
  const notice = await window.waitForSelector('[role="status"] ::-p-text(View Downloads)')
  await press(window, 'browser-page-menu-button')
  await window.waitForSelector('[data-testid^="browser-page-menu-immersive-action"]')
  const isInReach = await notice?.evaluate((button) => {
    const { x, y, width, height } = button.getBoundingClientRect()
    const there = document.elementFromPoint(x + width / 2, y + height / 2)
    return there?.closest('[role="status"]') != null
  })
  assert.equal(isInReach, false)
  await window.keyboard.press('Escape')

  await page.goBack()
  for (const [button, name, content] of [
    ['#form', 'form.txt', 'content of form.txt'],
    ['#blob', 'made.txt', 'made here'],
    ['#new', 'new.txt', 'content of new.txt'],
  ] as const) {
    await drawn(page)
    await page.click(button)
    await window.waitForSelector(`::-p-text(${name})`)
    // They would lie over its buttons.
    await window.waitForSelector('[data-testid="browser-feedback-floating-button"]', { hidden: true })
    await window.waitForFunction(() =>
      [...document.querySelectorAll('[role="status"] > * > *')].every(
        (notice) => getComputedStyle(notice).opacity === '0',
      ),
    )
    await accept(window)
    assert.equal(await untilFile(browser, name), content)
  }
  assert.deepEqual(requests, ['GET once.txt', 'POST form.txt', 'GET new.txt'])
  await drawn(page)
  for (const name of ['first', 'second']) {
    await page.click(`#${name}`)
    await window.waitForSelector(`::-p-text(${name}.bin)`)
    if (name === 'second') {
      // That the other is here is told while this one is asked about.
      await window.waitForSelector(
        '[role="status"] ::-p-text(first.bin), [role="status"] ::-p-text(files have)',
      )
      const isInReach = await window.$eval(`[data-testid="${acceptKey}"]`, (button) => {
        const { x, y, width, height } = button.getBoundingClientRect()
        return button.contains(document.elementFromPoint(x + width / 2, y + height / 2))
      })
      assert.equal(isInReach, true)
    }
    await accept(window)
    assert.equal(await untilFile(browser, `${name}.bin`), name)
    // What is told of a file waits for all questions that are there by then.
    if (name === 'first') await window.waitForSelector('[role="status"] ::-p-text(Download started)')
  }
  // The tab that was opened for the file has gone, and the page is in front again.
  await window.waitForFunction(() => document.activeElement?.localName === 'controlledframe')
  await eventually(
    () => browser.chromium.targets().filter((target) => target.url() === 'about:blank').length,
    0,
  )
})

test('the file of a link that is pressed once more arrives too, wherever its page has gone meanwhile', async (t) => {
  const site = await startTestSite(t, {
    '/': '<title>Files</title><a href="/file" download="mine.txt">x</a>',
    '/next': '<title>Next</title>',
    '/file': (_, response) => response.end('content'),
  })
  const browser = await openTestBrowser(t, { size: phone, urls: [site.url('/')] })
  const { window } = browser
  const page = await pageOf(browser, site.url('/'))
  await page.click('a')
  await press(window, 'browser-download-confirm-cancel')
  await window.waitForFunction((key) => !document.querySelector(`[data-testid="${key}"]`), {}, acceptKey)
  await page.click('a')
  await window.waitForSelector('::-p-text(mine.txt)')
  await page.evaluate(() => location.assign('/next'))
  await page.waitForFunction(() => document.title === 'Next')
  await accept(window)
  assert.equal(await untilFile(browser, 'mine.txt'), 'content')
})

test('all files of one click arrive, each under its name, when the page has gone on before the first answer', async (t) => {
  const requests: string[] = []
  const give = ({ method, url = '' }: IncomingMessage, response: ServerResponse) => {
    requests.push(`${method} ${url}`)
    const name = url.split('?')[1] ?? ''
    response.writeHead(200, url.startsWith('/given') ? attachment(name) : {}).end(`content of ${name}`)
  }
  const site = await startTestSite(t, {
    '/': `<title>Files</title><script>
      const add = (tag, properties) => {
        const element = Object.assign(document.createElement(tag), properties)
        document.body.append(element)
        return element
      }
      const ways = {
        frame: (name) => add('iframe', { src: '/given?' + name }),
        form: (name) => {
          add('iframe', { name })
          add('form', { method: 'post', action: '/given?' + name, target: name }).submit()
        },
        link: (download) => add('a', { href: '/led?' + download, download }).click(),
        blob: (download) =>
          add('a', { href: window.URL.createObjectURL(new Blob(['content of ' + download])), download }).click(),
        data: (download) => add('a', { href: 'data:,content of ' + download, download }).click(),
      }
      </script>${['frame', 'form', 'link', 'blob', 'data'].map((way) => `<button id="${way}" onclick="for (const at of [1, 2, 3]) ways.${way}('${way}' + at + '.bin')">x</button>`).join('')}`,
    '/next': '<title>Next</title>',
    '/given': give,
    // The first is led on last.
    '/led': ({ url = '' }, response) =>
      setTimeout(
        () => response.writeHead(302, { location: url.replace('led', 'plain') }).end(),
        url.includes('1.') ? 200 : 0,
      ),
    '/plain': give,
  })
  const browser = await openTestBrowser(t, { size: phone, urls: [site.url('/')] })
  const { window } = browser
  const page = await pageOf(browser, site.url('/'))
  const written = () =>
    readdirSync(filesOf(browser), { recursive: true, encoding: 'utf8' }).filter((name) =>
      /^\.vexlan.*[\\/][\da-f-]{36}$/.test(name),
    ).length
  const sent = { frame: 'GET /given', form: 'POST /given', link: 'GET /plain', blob: '', data: '' }
  for (const [way, request] of Object.entries(sent)) {
    await page.click(`#${way}`)
    await eventually(written, 3)
    await page.evaluate(() => location.assign('/next'))
    await page.waitForFunction(() => document.title === 'Next')
    const files = [1, 2, 3].map((at) => `${way}${at}.bin`)
    for (const unasked = new Set(files); unasked.size > 0; ) {
      const isAsked = (names: readonly string[], key: string) => {
        const button = document.querySelector(`[data-testid="${key}"]`)
        return names.find((name) => button?.parentElement?.parentElement?.textContent.includes(name))
      }
      const asked = await window.waitForFunction(isAsked, {}, [...unasked], acceptKey)
      const name = (await asked.jsonValue()) as string
      await accept(window)
      assert.equal(await untilFile(browser, name), `content of ${name}`)
      unasked.delete(name)
    }
    assert.deepEqual(requests.splice(0).sort(), request ? files.map((name) => `${request}?${name}`) : [])
    await page.goBack()
    await drawn(page)
  }
})

/** A file of many versions, which the server holds back in the middle until a test lets the rest go. */
async function largeFile(t: TestContext) {
  const served = { content: 'a'.repeat(4_000_000), etag: '"1"', isHeld: true, sent: [] as number[] }
  const site = await startTestSite(t, {
    '/': '<title>Files</title><a href="/large">x</a><form method="post" action="/large"><button>x</button></form>',
    '/next': '<title>Next</title>',
    '/large': ({ headers }, response) => {
      const { content, etag, isHeld } = served
      const from = headers['if-range'] === etag ? Number(/\d+/.exec(headers.range ?? '')) : 0
      const rest = content.slice(from)
      served.sent.push(rest.length)
      response.writeHead(from ? 206 : 200, {
        ...attachment('large.txt'),
        etag,
        'content-length': rest.length,
        ...(from && { 'content-range': `bytes ${from}-${content.length - 1}/${content.length}` }),
      })
      if (isHeld) response.write(rest.slice(0, 2_000_000))
      else response.end(rest)
    },
  })
  /** Its page has gone on before the person agrees. */
  const begin = async (profile: string, button: 'a' | 'button') => {
    served.isHeld = true
    const browser = await openTestBrowser(t, { profile, size: phone, urls: [site.url('/')] })
    const page = await pageOf(browser, site.url('/'))
    await page.click(button)
    await browser.window.waitForSelector('::-p-text(large.txt)')
    await page.evaluate(() => location.assign('/next'))
    await page.waitForFunction(() => document.title === 'Next')
    await accept(browser.window)
    await browser.window.waitForSelector('::-p-text(Download started)')
    await press(browser.window, 'browser-bottom-bar-menu-trigger')
    await press(browser.window, 'downloads')
    await browser.window.waitForSelector('::-p-text(50%)')
    return browser
  }
  return { served, begin }
}

test('what was half there when everything was killed, or quit, goes on from there; a new version comes whole', async (t) => {
  const { served, begin } = await largeFile(t)
  const profile = newProfile()
  const finish = async (name: string) => {
    served.isHeld = false
    const browser = await openTestBrowser(t, { profile, size: phone })
    await press(browser.window, 'browser-bottom-bar-menu-trigger')
    await press(browser.window, 'downloads')
    await press(browser.window, 'browser-download-resume-')
    const content = await untilFile(browser, name)
    await browser.close()
    return content
  }
  const killed = await begin(profile, 'a')
  process.kill(killed.processId, 'SIGKILL')
  await killed.closed
  assert.equal(await finish('large.txt'), served.content)
  const quit = await begin(profile, 'a')
  await quit.close()
  assert.equal(await finish('large (1).txt'), served.content)
  assert.deepEqual(served.sent, [4_000_000, 2_000_000, 4_000_000, 2_000_000])

  const changed = await begin(profile, 'a')
  await press(changed.window, 'browser-download-pause-')
  await changed.window.waitForSelector('[data-testid^="browser-download-resume-"]')
  Object.assign(served, { content: 'b'.repeat(4_000_000), etag: '"2"', isHeld: false })
  await press(changed.window, 'browser-download-resume-')
  assert.equal(await untilFile(changed, 'large (2).txt'), served.content)
  await changed.close()

  // What was posted can be had only once.
  const { window } = await begin(profile, 'button')
  assert.equal(await window.$('[data-testid^="browser-download-pause-"]'), null)
})

test('what the person asks for is asked about, one after the other; a page by itself gets one question', async (t) => {
  const site = await startTestSite(t, {
    '/': `<title>Files</title><a href="/1">x</a><a href="/2">x</a><a href="/3">x</a>`,
    '/endless': `<title>Endless</title><h1>x</h1><a href="/5">x</a><script>
      let given = 0
      document.querySelector('h1').onclick = () => setInterval(() => {
        if (given === 40) return
        const link = document.createElement('a')
        link.download = ++given + '.txt'
        link.href = window.URL.createObjectURL(new Blob(['x']))
        link.click()
      }, 20)</script>`,
    '/several': `<title>Several</title><h1>x</h1><script>
      document.querySelector('h1').onclick = async () => {
        for (let at = 1; at < 5; at++) {
          const link = document.createElement('a')
          link.download = 'one ' + at + '.txt'
          link.href = window.URL.createObjectURL(new Blob([at]))
          link.click()
          await new Promise((resolve) => setTimeout(resolve, 50))
        }
      }</script>`,
    '/pushy': `<title>Pushy</title><script>
      for (let count = 4; count < 24; count++) {
        const frame = document.createElement('iframe'); frame.src = '/' + count; document.documentElement.append(frame)
      }</script>`,
    ...Object.fromEntries(
      Array.from({ length: 24 }, (_, at) => [
        `/${at}`,
        (_: IncomingMessage, response: ServerResponse) =>
          response.writeHead(200, attachment(`file ${at}.txt`)).end(`${at}`),
      ]),
    ),
  })
  addHosts(t, 'files.example', site.port)
  const browser = await openTestBrowser(t, { size: phone, urls: [site.url('/')] })
  const { window } = browser
  const page = await pageOf(browser, site.url('/'))
  const isReadyAtOnce = window.evaluate(
    (key) =>
      new Promise((resolve) => {
        new MutationObserver(() => {
          const button = document.querySelector(`[data-testid="${key}"]`)
          if (button) resolve(!button.ariaDisabled)
        }).observe(document, { childList: true, subtree: true })
      }),
    acceptKey,
  )
  for (const at of [1, 2, 3]) await page.click(`a:nth-of-type(${at})`)
  assert.equal(await isReadyAtOnce, false, 'a press meant for the page saves no file')
  // Nor does it lose one.
  await window.waitForSelector(`[data-testid="${acceptKey}"]:not([aria-disabled="true"])`)
  await window.mouse.click(200, 200)
  const pressEnter = async () => {
    await window.waitForSelector(`[data-testid="${acceptKey}"]:focus:not([aria-disabled="true"])`)
    await window.keyboard.press('Enter')
  }
  const decline = () => press(window, 'browser-download-confirm-cancel')
  for (const [at, answer] of [
    [1, () => accept(window)],
    [2, decline],
    [3, pressEnter],
  ] as const) {
    await window.waitForSelector(`::-p-text(file ${at}.txt)`)
    await answer()
    await window.waitForFunction((text) => !document.body.textContent.includes(text), {}, `file ${at}.txt`)
  }
  await untilFile(browser, 'file 3.txt')
  assert.deepEqual(names(browser), ['file 1.txt', 'file 3.txt'])

  await page.evaluate(() => location.assign('/pushy'))
  await press(window, 'browser-download-confirm-cancel')
  await window.waitForFunction(
    () => !document.querySelector('[data-testid="browser-download-confirm-cancel"]'),
  )
  assert.deepEqual(names(browser), ['file 1.txt', 'file 3.txt'])

  // Whoever declines one of several files is asked about the others together.
  await page.evaluate(() => location.assign('/several'))
  await page.waitForSelector('h1')
  await drawn(page)
  await page.click('h1')
  await window.waitForSelector('::-p-text(one 1.txt)')
  await press(window, 'browser-download-confirm-cancel')
  await window.waitForFunction(
    () =>
      document.querySelector('[data-testid="browser-download-confirm-rest"]')?.textContent ===
      'one 2.txtone 3.txtone 4.txt',
  )
  await accept(window)
  for (const at of [2, 3, 4]) assert.equal(await untilFile(browser, `one ${at}.txt`), `${at}`)

  // Whoever declines those too has peace until they want another.
  await page.evaluate(() => location.assign('/endless'))
  await page.waitForSelector('h1')
  await drawn(page)
  await page.click('h1')
  await press(window, 'browser-download-confirm-cancel')
  await window.waitForSelector('[data-testid="browser-download-confirm-rest"]')
  await press(window, 'browser-download-confirm-cancel')
  await page.waitForFunction('given === 40')
  await page.click('a')
  await window.waitForSelector('::-p-text(file 5.txt)')
  await press(window, 'browser-download-confirm-cancel')

  // An address entered on the start page brings no page that a question could lie over, also where the
  // first way to it, with encryption, has failed.
  await pressKey(window, 'Control+t')
  for (const [at, address] of [site.url('/6'), 'files.example/7', site.url('/8')].entries()) {
    await window.waitForFunction(() => document.activeElement?.matches('input'))
    await window.keyboard.type(address)
    await window.keyboard.press('Enter')
    await window.waitForSelector(`::-p-text(file ${at + 6}.txt)`)
    await window.waitForFunction(() =>
      [...document.querySelectorAll('controlledframe')].every(
        (view) => !view.checkVisibility({ visibilityProperty: true }),
      ),
    )
    if (at === 2) await accept(window)
    else await press(window, 'browser-download-confirm-cancel')
    await pressKey(window, 'Control+l')
  }
  await untilFile(browser, 'file 8.txt')
})

test('a page that gives a file behind another tab asks when the person comes back', async (t) => {
  const requested = Promise.withResolvers<void>()
  const site = await startTestSite(t, {
    '/': '<title>Files</title>',
    '/late': (_, response) => {
      response.writeHead(200, attachment('late.txt')).end('late')
      requested.resolve()
    },
  })
  const browser = await openTestBrowser(t, { urls: [site.url('/')] })
  const { window } = browser
  const page = await pageOf(browser, site.url('/'))
  await pressKey(window, 'Control+t')
  await page.waitForFunction(() => document.hidden, { polling: 50 })
  await page.evaluate(() => location.assign('/late'))
  await requested.promise
  await drawn(window)
  assert.equal(await window.$(`[data-testid="${acceptKey}"]`), null)
  await pressKey(window, 'Control+w')
  // Over its own page, wherever that goes.
  await window.waitForSelector(`[data-testid="page-layer"] [data-testid="${acceptKey}"]`)
  await accept(window)
  assert.equal(await untilFile(browser, 'late.txt'), 'late')
})

test('the list finds, deletes and clears, and spares what has come in the place of a file', async (t) => {
  const serve = (name: string) => (_: IncomingMessage, response: ServerResponse) =>
    response.writeHead(200, attachment(name)).end(name)
  const site = await startTestSite(t, {
    '/': '<title>Files</title><a href="/a">x</a><a href="/b">x</a><a href="/c">x</a>',
    '/a': serve('paper.pdf'),
    '/b': serve('photo.png'),
    '/c': serve('tool.zip'),
  })
  const browser = await openTestBrowser(t, { urls: [site.url('/')], size: phone })
  const { window } = browser
  const page = await pageOf(browser, site.url('/'))
  for (const at of [1, 2, 3]) {
    await drawn(page)
    await page.click(`a:nth-of-type(${at})`)
    await accept(window)
    await window.waitForFunction(
      () => !document.querySelector('[data-testid="browser-download-confirm-accept"]'),
    )
  }
  for (const name of ['paper.pdf', 'photo.png', 'tool.zip']) await untilFile(browser, name)
  await press(window, 'browser-bottom-bar-menu-trigger')
  await press(window, 'downloads')
  const shown = async (...expected: string[]) =>
    window.waitForFunction(
      (wanted) => {
        const rows = [...document.querySelectorAll('[data-testid^="browser-download-history-"]')]
        return (
          rows.length === wanted.length && wanted.every((name, at) => rows[at]?.textContent.includes(name))
        )
      },
      {},
      expected,
    )
  await shown('tool.zip', 'photo.png', 'paper.pdf')
  await press(window, 'browser-download-tab-categories')
  await press(window, 'browser-download-category-document')
  await shown('paper.pdf')
  await press(window, 'browser-download-actions-')
  await press(window, 'browser-download-action-delete-')
  await shown()
  await press(window, 'browser-download-tab-all')
  await shown('tool.zip', 'photo.png')
  await press(window, 'browser-download-tab-categories')
  await shown()
  await press(window, 'browser-download-manager-close')
  await drawn(page)
  await page.click('a')
  await accept(window)
  await window.locator('::-p-text(View Downloads)').click()
  await shown('paper.pdf', 'tool.zip', 'photo.png')
  writeFileSync(join(filesOf(browser), 'tool.zip'), 'mine now')
  await press(window, 'browser-download-clear')
  await window.locator('[role="alertdialog"] ::-p-text(Clear):not(h2)').click()
  await window.waitForSelector('::-p-text(No Downloads)')
  assert.deepEqual(names(browser), ['tool.zip'])
})

test('the file behind a link is saved from its menu, under the name that the server gives, and not shown', async (t) => {
  const site = await startTestSite(t, {
    '/': '<title>Invoices</title><a href="/invoice?number=7">7</a>',
    '/invoice': (_, response) =>
      response
        .writeHead(200, {
          'content-type': 'application/pdf',
          'content-disposition': 'inline; filename="Invoice 7.pdf"',
        })
        .end('%PDF-1.7'),
  })
  const browser = await openTestBrowser(t, { urls: [site.url('/')] })
  const page = await pageOf(browser, site.url('/'))
  await page.click('a', { button: 'right' })
  await press(browser.window, 'browser-link-context-save')
  // One that is shown as well says where it was saved.
  await browser.window.waitForSelector('::-p-text(Download started)')
  assert.equal(await untilFile(browser, 'Invoice 7.pdf'), '%PDF-1.7')
})

test('Control+S saves what a tab shows by itself, byte for byte and as its server calls it; pages are printed', async (t) => {
  const picture = Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  )
  const answers: Readonly<Record<string, readonly [Record<string, string>, Buffer]>> = {
    '/scan.png': [{ 'content-type': 'image/png', 'cache-control': 'max-age=900' }, picture],
    // As sites with files of strangers send them.
    '/raw': [
      {
        'content-type': 'image/png',
        'content-disposition': 'inline; filename="raw.png"',
        'content-security-policy': 'sandbox',
      },
      picture,
    ],
    '/members': [
      { 'content-type': 'text/plain', 'content-disposition': 'inline; filename="members.csv"' },
      Buffer.from('\ufeffname;town\r\nNovák;Zürich\r\n'),
    ],
    '/song.xml': [{ 'content-type': 'text/xml' }, Buffer.from('<song><line/></song>')],
    '/chart': [
      { 'content-type': 'image/png', 'content-disposition': 'inline; filename="chart.png"' },
      picture,
    ],
  }
  const requested: string[] = []
  const site = await startTestSite(t, {
    '/': `<title>Form</title><body onbeforeprint="document.title = 'On paper'">
      <form method="post" action="/chart"><input name="a"><button>x</button></form>`,
    ...Object.fromEntries(
      Object.entries(answers).map(([path, [headers, content]]) => [
        path,
        (request: IncomingMessage, response: ServerResponse) => {
          requested.push(`${request.method} ${path}`)
          response.writeHead(200, { ...headers, 'content-length': content.length }).end(content)
        },
      ]),
    ),
  })
  const browser = await openTestBrowser(t, { urls: [site.url('/')] })
  const save = async (path: string, name: string) => {
    const page = await pageOf(browser, site.url(path))
    await pressKey(browser.window, 'Control+s')
    await untilFile(browser, name)
    assert.deepEqual(readFileSync(join(filesOf(browser), name)), answers[path]?.[1], path)
    return page
  }
  const form = await pageOf(browser, site.url('/'))
  await pressKey(browser.window, 'Control+s')
  await form.waitForFunction(() => document.title === 'On paper')
  await form.click('button')
  let page = await save('/chart', 'chart.png')
  for (const [path, name] of [
    ['/scan.png', 'scan.png'],
    ['/members', 'members.csv'],
    ['/song.xml', 'song.xml'],
    // The last one: no script leads on from it.
    ['/raw', 'raw.png'],
  ] as const) {
    await page.evaluate((url) => void setTimeout(() => location.assign(url)), site.url(path))
    page = await save(path, name)
  }
  // The engine's own copies.
  const ofCopies = requested.filter((request) => /chart|scan/.test(request))
  assert.deepEqual(ofCopies, ['POST /chart', 'GET /scan.png'])
})

test('a file is called as older servers write it, in the letters of the page that leads there', async (t) => {
  // 关于 in GBK, each byte as one letter.
  const name = '\u00b9\u00d8\u00d3\u00da'
  const file =
    (disposition: string, type = 'application/msword') =>
    (_: IncomingMessage, response: ServerResponse) =>
      response
        .writeHead(200, {
          'content-type': type,
          'content-disposition': disposition,
          'cache-control': 'max-age=900',
        })
        .end('%PDF-1.7')
  const site = await startTestSite(t, {
    '/': (_, response) =>
      response
        .writeHead(200, { 'content-type': 'text/html' })
        .end(`<meta charset="gb2312"><title>Notices</title>
        <iframe name="frame"></iframe><a id="link" href="/link">x</a><a id="frame" href="/frame" target="frame">x</a>
        <a id="tab" href="/tab" target="_blank">x</a><button onclick="window.open('/window')">x</button>
        <a id="codes" href="/codes">x</a><a id="paper" href="/paper">x</a><a id="menu" href="/menu">x</a>`),
    '/link': file(`attachment; filename="${name}1.doc"`),
    '/frame': file(`attachment; filename=${name}2.doc`),
    '/tab': file(`attachment; filename="..\\${name}3.doc"`),
    '/window': file(`attachment; filename="${name}4.doc"`),
    '/codes': file('attachment; filename=%B9%D8%D3%DA5.doc'),
    '/menu': file(`inline; filename="${name}6.doc"`),
    '/paper': file(`attachment; filename="${name}7.pdf"`, 'application/pdf'),
  })
  const browser = await openTestBrowser(t, { urls: [site.url('/')] })
  const { window } = browser
  const page = await pageOf(browser, site.url('/'))
  // The second time, the file comes from the engine's cache.
  for (const [button, expected] of [
    ['#link', '关于1.doc'],
    ['#link', '关于1 (1).doc'],
    ['#frame', '关于2.doc'],
    ['#tab', '关于3.doc'],
    ['button', '关于4.doc'],
    ['#codes', '关于5.doc'],
  ] as const) {
    await drawn(page)
    await page.click(button)
    await accept(window)
    await untilFile(browser, expected)
    await window.waitForSelector(`[data-testid^="${acceptKey}"]`, { hidden: true })
  }
  await page.click('#menu', { button: 'right' })
  await press(window, 'browser-link-context-save')
  await untilFile(browser, '关于6.doc')
  await drawn(page)
  await page.click('#paper')
  await window.waitForSelector('::-p-text(关于7)')
})

test('of a private download the file stays, and nothing that names its site', async (t) => {
  const picture = '<svg xmlns="http://www.w3.org/2000/svg" width="90" height="90"/>'
  const site = await startTestSite(t, {
    '/quixotic':
      '<title>Private</title><a href="/quixotic/file">x</a><a href="/quixotic"><img src="/quixotic/photo"></a>',
    '/quixotic/photo': (_, response) =>
      response.writeHead(200, { 'content-type': 'image/svg+xml' }).end(picture),
    '/quixotic/file': (_, response) => response.writeHead(200, attachment('mine.txt')).end('mine'),
  })
  const profile = newProfile()
  const browser = await openTestBrowser(t, { profile })
  const { window } = browser
  await pressKey(window, 'Control+Shift+n')
  await window.waitForSelector('[data-private="true"]')
  await window.keyboard.type(`${site.url('/quixotic')}\n`)
  const page = await pageOf(browser, site.url('/quixotic'))
  await page.click('a')
  await accept(window)
  assert.equal(await untilFile(browser, 'mine.txt'), 'mine')
  await page.click('img', { button: 'right' })
  await press(window, 'browser-picture-context-save')
  assert.equal(await untilFile(browser, 'photo.svg'), picture)
  await page.click('img', { button: 'right' })
  await press(window, 'browser-picture-context-copy')
  const copied = () =>
    window.evaluate(() => navigator.clipboard.read().then((items) => items.flatMap(({ types }) => types)))
  await eventually(copied, ['image/png'])
  await page.click('img', { button: 'right' })
  await press(window, 'browser-picture-context-address')
  await eventually(() => window.evaluate(() => navigator.clipboard.readText()), site.url('/quixotic/photo'))
  await pressKey(window, 'Control+w')
  await browser.close()
  assert.deepEqual(filesNaming(profile, ['uixotic']), [])
})
