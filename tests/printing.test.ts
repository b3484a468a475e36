import assert from 'node:assert/strict'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { test } from 'node:test'
import type { Frame } from 'puppeteer-core'
import { eventually } from './eventually.ts'
import { pdfFile } from './pdf_file.ts'
import { pressKey } from './person_keys.ts'
import { shareBrowser } from './shared_browser.ts'
import { drawn, openTestBrowser, showToNobody } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

const sharedBrowser = shareBrowser()

// Without a display the engine asks nobody how to print: it gets as far as telling the page, or its viewer.
test('who prints gets what fills the page, or the page without the frames that would never come to paper', async (t) => {
  const printed: string[] = []
  const tells = (name: string) =>
    `<script>onbeforeprint = () => navigator.sendBeacon('/printed?${name}')</script>`
  const answers = {
    '/': `${tells('frame')}Inside`,
    '/printed': ({ url }: IncomingMessage, response: ServerResponse) => {
      printed.push(`${url}`)
      response.end()
    },
  }
  const other = await startTestSite(t, answers)
  const foreign = `src="${other.url('/').replace('127.0.0.1', 'localhost')}"`
  const most = 'style="position: fixed; inset: 50px 0 0; width: 100%; height: calc(100% - 50px)"'
  const file = pdfFile([{ lines: ['Agreement'] }])
  const site = await startTestSite(t, {
    ...answers,
    '/paper': (_, response) => response.writeHead(200, { 'content-type': 'application/pdf' }).end(file),
    '/own': `<iframe ${foreign}></iframe>`,
    '/embedded': `${tells('page')}<embed ${most} src="/paper">`,
    '/framed': `${tells('page')}<iframe ${most} src="/paper"></iframe>`,
    '/filled': `${tells('page')}<iframe ${most} ${foreign}></iframe>`,
    '/beside': `${tells('page')}<iframe ${foreign}></iframe><iframe src="/own"></iframe>`,
  })
  const open = async (path: string) => {
    const { chromium } = await sharedBrowser(t, { urls: [site.url(path)] })
    const target = await chromium.waitForTarget((each) => each.url() === site.url(path))
    const page = await target.asPage()
    await page.waitForFunction(() => document.readyState === 'complete')
    await drawn(page)
    return page
  }
  for (const path of ['/embedded', '/framed']) {
    const page = await open(path)
    const viewer = await page.waitForFrame((each) => each.url().startsWith('chrome-extension:'))
    await viewer.waitForFunction(() => document.readyState === 'complete' && location.protocol !== 'about:')
    await viewer.evaluate(() =>
      addEventListener('message', ({ data }) => {
        if (data.type === 'print') document.body.dataset.printed = 'yes'
      }),
    )
    await pressKey(page, 'Control+p')
    await viewer.waitForSelector('body[data-printed]')
  }
  await pressKey(await open('/filled'), 'Control+p')
  await eventually(() => printed, ['/printed?frame'])

  const page = await open('/beside')
  await pressKey(page, 'Control+p')
  await eventually(() => printed, ['/printed?frame', '/printed?page'])
  await page.emulateMediaType('print')
  const look = (frame: Frame) =>
    frame.$$eval('iframe', (all) => all.map((each) => getComputedStyle(each).visibility))
  const own = await page.waitForFrame(site.url('/own'))
  assert.deepEqual(await Promise.all([look(page.mainFrame()), look(own)]), [
    ['hidden', 'visible'],
    ['hidden'],
  ])
})

test('on paper, frames of other sites look as on the screen, wherever they are, unless the page leaves them out', async (t) => {
  const colour = 'rgb(20, 90, 200)'
  const white = 'rgb(255, 255, 255)'
  const other = await startTestSite(t, { '/': `<body style="background: ${colour}">` })
  const frame = (rest = '') =>
    `<iframe src="${other.url('/').replace('127.0.0.1', 'localhost')}" width="400" height="1000" ${rest}></iframe>`
  const site = await startTestSite(t, {
    '/': `<style>@media print { .gone { display: none } .unseen { visibility: hidden } }</style>
      ${frame('id="tall"')}
      <div style="margin-top: 2000px; overflow: hidden; height: 300px">${frame('id="cut"')}</div>
      <iframe id="own" src="/own" width="500" height="1500"></iframe>
      ${frame('class="gone"')}<p id="next" style="height: 300px"></p>
      <div class="unseen">${frame('id="unseen"')}</div>
      ${frame('id="fixed" style="position: fixed; left: 600px; top: 10px; height: 200px"')}`,
    '/own': `<body style="margin: 0"><div style="height: 700px"></div>${frame('style="height: 800px; border: 0"')}`,
  })
  const { chromium } = await sharedBrowser(t, { urls: [site.url('/')] })
  const page = await (await chromium.waitForTarget((each) => each.url() === site.url('/'))).asPage()
  await page.waitForFunction(() => document.readyState === 'complete')
  await drawn(page)
  const printed = page.evaluate(() => new Promise((resolve) => addEventListener('beforeprint', resolve)))
  await pressKey(page, 'Control+p')
  await printed
  await page.emulateMediaType('print')
  const colourAt = async (id: string, part: number) => {
    const place = await page.$eval(
      `#${id}`,
      (element, part) => {
        const find = () => {
          const { left, top, height } = element.getBoundingClientRect()
          return { x: left + 100, y: top + height * part }
        }
        scrollBy(0, find().y - 100)
        return find()
      },
      part,
    )
    const picture = await page.screenshot({ encoding: 'base64', captureBeyondViewport: false })
    return page.evaluate(
      async (picture, { x, y }) => {
        const drawn = await createImageBitmap(new Blob([Uint8Array.fromBase64(picture)]))
        const canvas = new OffscreenCanvas(1, 1).getContext('2d') as OffscreenCanvasRenderingContext2D
        canvas.drawImage(drawn, -x, -y)
        return `rgb(${canvas.getImageData(0, 0, 1, 1).data.slice(0, 3).join(', ')})`
      },
      picture,
      place,
    )
  }
  for (const [id, part, expected] of [
    // It is seen once, at the beginning.
    ['fixed', 0.5, colour],
    ['tall', 0.1, colour],
    ['tall', 0.9, colour],
    ['cut', 0.1, colour],
    ['cut', 0.5, white],
    ['own', 0.4, white],
    ['own', 0.5, colour],
    ['own', 0.9, colour],
    ['next', 0.5, white],
    ['unseen', 0.5, white],
  ] as const)
    assert.equal(await colourAt(id, part), expected, `${id} at ${part}`)
  assert.equal(await page.evaluate(() => document.documentElement.lastElementChild?.shadowRoot), null)
})

test('text that is selected, by a person or a script, in the page or in a frame, can be printed alone', async (t) => {
  const long = '<p>Some text</p><p style="height: 3000px">And much more</p>'
  const other = await startTestSite(t, { '/': long })
  const site = await startTestSite(t, {
    '/': `${long}<iframe src="${other.url('/').replace('127.0.0.1', 'localhost')}" style="position: absolute; top: 150px"></iframe>`,
  })
  showToNobody()
  const { chromium } = await openTestBrowser(t, { headless: false, urls: [site.url('/')] })
  const page = await (await chromium.waitForTarget((each) => each.url() === site.url('/'))).asPage()
  const frame = await page.waitForFrame((each) => each.url().includes('localhost'))
  await page.waitForFunction(() => document.readyState === 'complete')
  await drawn(page)
  const select = () => getSelection()?.selectAllChildren(document.querySelector('p') as Element)
  for (const selectText of [
    () => page.click('p', { count: 3 }),
    () => page.evaluate(select),
    () => frame.click('p', { count: 3 }),
  ]) {
    await page.click('p')
    // A question that has just closed gives the keyboard back.
    await page.waitForFunction(() => document.hasFocus())
    await selectText()
    await pressKey(page, 'Control+p')
    const question = await chromium.waitForTarget((each) => each.url() === 'chrome://print/')
    const print = await question.asPage()
    const isSeen = (text: string) => print.$(`::-p-text(${text})`).then((found) => found?.isVisible())
    const press = (text: string) =>
      print.$eval(`::-p-text(${text})`, (element) => void setTimeout(() => (element as HTMLElement).click()))
    await eventually(() => isSeen('4 pages'), true)
    await press('More settings')
    await eventually(() => isSeen('Selection only'), true)
    await press('Selection only')
    await eventually(() => isSeen('1 page'), true)
    await press('Cancel')
    await eventually(() => chromium.targets().includes(question), false)
  }
})

test('a page that prints itself gets pictures of its frames onto the paper, before its script goes on', async (t) => {
  const other = await startTestSite(t, { '/': 'Inside' })
  const site = await startTestSite(t, {
    '/': `<button onclick="print(); document.title = 'printed'">Print</button>
      <iframe src="${other.url('/').replace('127.0.0.1', 'localhost')}"></iframe>`,
  })
  showToNobody()
  const { chromium } = await openTestBrowser(t, { headless: false, urls: [site.url('/')] })
  const page = await (await chromium.waitForTarget((each) => each.url() === site.url('/'))).asPage()
  await page.waitForFunction(() => document.readyState === 'complete')
  await drawn(page)
  const session = await page.createCDPSession()
  // The page stands still, and would answer no promise.
  const read = async (expression: string) =>
    (await session.send('Runtime.evaluate', { expression, returnByValue: true })).result.value
  for (const round of ['first', 'again']) {
    await read(`document.title = '${round}'; document.querySelector('button').focus()`)
    page.keyboard.press('Enter').catch(() => {})
    const question = await chromium.waitForTarget((each) => each.url() === 'chrome://print/')
    const print = await question.asPage()
    await eventually(() => read(`document.querySelectorAll('[data-on-paper^="over"]').length`), 1)
    assert.equal(await read('document.title'), round)
    await print.$eval(
      '::-p-text(Cancel)',
      (element) => void setTimeout(() => (element as HTMLElement).click()),
    )
    await eventually(() => read('document.title'), 'printed')
    await eventually(() => chromium.targets().includes(question), false)
  }
})

test('the question how to print comes only over the tab that prints, and not once Escape has called it off', async (t) => {
  const file = pdfFile([{ lines: ['Agreement'] }])
  const site = await startTestSite(t, {
    '/paper': (_, response) => response.writeHead(200, { 'content-type': 'application/pdf' }).end(file),
    '/letter': '<textarea autofocus></textarea>',
    '/bill': 'Bill',
  })
  showToNobody()
  const paths = ['/paper', '/bill', '/letter']
  const { chromium, window } = await openTestBrowser(t, { headless: false, urls: paths.map(site.url) })
  const pageAt = async (path: string) =>
    (await chromium.waitForTarget((each) => each.url() === site.url(path))).asPage()
  const [letter, bill] = [await pageAt('/letter'), await pageAt('/bill')]
  const questions = () => chromium.targets().filter((each) => each.url() === 'chrome://print/').length
  const cancel = async () => {
    const question = await chromium.waitForTarget((each) => each.url() === 'chrome://print/')
    const page = await question.asPage()
    await eventually(() => page.$('::-p-text(Cancel)').then((found) => found?.isVisible()), true)
    await page.$eval(
      '::-p-text(Cancel)',
      (element) => void setTimeout(() => (element as HTMLElement).click()),
    )
    await eventually(questions, 0)
  }
  const write = async (text: string) => {
    await eventually(() => letter.evaluate(() => document.hasFocus()), true)
    await window.keyboard.type(text)
    await eventually(() => letter.$eval('textarea', ({ value }) => value.at(-1)), text)
  }
  await drawn(letter)
  await letter.click('textarea')

  // A page prints itself behind another one.
  await bill.evaluate(
    () =>
      new Promise((resolve) => {
        addEventListener('afterprint', resolve, { once: true })
        setTimeout(print)
      }),
  )
  await eventually(questions, 0)
  await write('a')
  await pressKey(window, 'Control+Shift+Tab')
  await cancel()

  await pressKey(window, 'Control+Shift+Tab')
  await window.waitForSelector('.pdf-pages .page')
  await drawn(window)
  await pressKey(window, 'Control+p')
  await window.waitForSelector('::-p-text(Getting ready to print…)')
  await pressKey(window, 'Control+9')
  const isPaper = (url: string) => url.startsWith('data:text/html')
  const paper = await (await chromium.waitForTarget((each) => isPaper(each.url()))).asPage()
  await eventually(() => paper.$eval('embed', ({ dataset }) => dataset.state), 'success')
  await write('b')
  assert.equal(questions(), 0)
  await pressKey(window, 'Control+Shift+Tab')
  await pressKey(window, 'Control+Shift+Tab')
  await cancel()
  const hasPaper = () => chromium.targets().some((each) => isPaper(each.url()))
  await eventually(hasPaper, false)

  await pressKey(window, 'Control+p')
  await window.waitForSelector('::-p-text(Getting ready to print…)')
  await pressKey(window, 'Escape')
  await eventually(hasPaper, false)
  assert.equal(await window.$('::-p-text(Getting ready to print…)'), null)
})
