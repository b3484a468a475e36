import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { CreateWindowAction, UserScript } from '../protocol/web_view/web_view.ts'
import { openPageWindow } from './test_pages.ts'
import { startTestSite } from './test_site.ts'

const window = await openPageWindow()

function script(source: string, details: Partial<UserScript> = {}): UserScript {
  return {
    allowedOriginRules: ['*'],
    contentWorld: { name: 'page' },
    forMainFrameOnly: false,
    injectionTime: 'AT_DOCUMENT_START',
    source,
    ...details,
  }
}

test('every frame of a page talks to the window, which knows the frame, and the page can do none of it', async (t) => {
  const attack = `<script>
    const names = ['vexlan', 'vexlanLink', 'vexlanPost']
    const found = names.filter((name) => name in window || name in document)
    for (const name of names) try { window[name]?.('{"name":"greeting","value":"forged"}') } catch {}
    document.documentElement.dataset.found = found.join() || 'nothing'
  </script>`
  const site = await startTestSite(t, { '/': '', '/frame': `frame${attack}` })
  const other = await startTestSite(t, { '/frame': `other${attack}` })
  const otherOrigin = other.origin.replace('127.0.0.1', 'localhost')
  const top = await startTestSite(t, {
    '/': `${attack}<iframe src="${site.url('/frame')}"></iframe><iframe src="${otherOrigin}/frame"></iframe><iframe srcdoc="inner"></iframe>`,
  })
  const page = await window.open({
    initialUserScripts: [
      script('this does not parse'),
      script(`addEventListener('load', async () => {
        const answer = await vexlan.ask('greeting', document.body.textContent.slice(0, 7).trim())
        vexlan.send('answered', answer)
      })`),
    ],
  })
  const said = page.run(
    ({ view }) =>
      new Promise((resolve) => {
        const heard: unknown[] = []
        view.onPageMessage('greeting', (value, sender) => ({ value, sender }))
        view.onPageMessage('answered', (value) => {
          if (heard.push(value) === 4) resolve(heard)
        })
      }),
  )
  await page.load(top.url('/'))
  const heard = (await said) as { value: string; sender: Record<string, unknown> }[]
  assert.deepEqual(
    heard.map(({ value, sender }) => [value, sender.isMainFrame, sender.origin, sender.url]).sort(),
    [
      ['', true, top.origin, top.url('/')],
      ['frame', false, site.origin, site.url('/frame')],
      ['inner', false, 'null', 'about:srcdoc'],
      ['other', false, otherOrigin, `${otherOrigin}/frame`],
    ],
  )
  const web = await page.web(top.url('/'))
  const found = await Promise.all(
    web.frames().map((frame) => frame.evaluate(() => document.documentElement.dataset.found)),
  )
  assert.deepEqual(found.filter(Boolean), ['nothing', 'nothing', 'nothing'])
})

test('the frames of a page that has gone speak for none of the next one', async (t) => {
  const site = await startTestSite(t, { '/': '<iframe src="/inner"></iframe>', '/inner': 'inner' })
  const page = await window.open({
    initialUserScripts: [script("addEventListener('load', () => vexlan.send('loaded', null))")],
  })
  const loadedFrom = async (address: string) => {
    const heard = page.run(
      ({ view }) =>
        new Promise<string[]>((resolve) => {
          const urls: string[] = []
          const stop = view.onPageMessage('loaded', (_, { url }) => {
            if (urls.push(url) < 2) return
            stop()
            resolve(urls.toSorted())
          })
        }),
    )
    await page.load(address)
    return heard
  }
  // Each site has a process of its own.
  for (const origin of [site.origin, site.origin.replace('127.0.0.1', 'localhost'), site.origin])
    assert.deepEqual(await loadedFrom(`${origin}/`), [`${origin}/`, `${origin}/inner`])
})

test('scripts of the window run in the page out of its sight, until their group is removed', async (t) => {
  const site = await startTestSite(t, { '/': '<title>Page</title><script>var secret = 1</script>' })
  const page = await window.open({
    initialUserScripts: [
      script('globalThis.ours = document.title', { injectionTime: 'AT_DOCUMENT_END', groupName: 'a' }),
    ],
  })
  await page.load(site.url('/'))
  const results = () =>
    page.run(async ({ view }) => [
      await view.evaluateJavascript('[typeof secret, globalThis.ours]'),
      await view.evaluateJavascript('throw 1'),
      await view.callAsyncJavaScript('return await Promise.resolve(a + b)', { a: 1, b: 2 }),
      await view.callAsyncJavaScript('throw new Error("no luck")'),
    ])
  const failures = [null, { value: 3 }, { value: null, error: 'no luck' }]
  assert.deepEqual(await results(), [['undefined', 'Page'], ...failures])
  await page.run(({ view }) => view.removeUserScriptsByGroupName('a'))
  await page.load(site.url('/'))
  assert.deepEqual(await results(), [['undefined', null], ...failures])

  await page.run(({ view }, late) => view.addUserScript(late), script('globalThis.ours = "late"'))
  assert.deepEqual(await results(), [['undefined', null], ...failures], 'a document runs its scripts once')
  await page.load(site.url('/'))
  assert.deepEqual(await results(), [['undefined', 'late'], ...failures])
})

test('a page that fills a window before our scripts are there does not keep them out', async (t) => {
  const site = await startTestSite(t, {
    '/': `<button>open</button><script>document.querySelector('button').onclick = () => {
      open('').document.body.innerHTML = '<a id="vexlan"></a><a id="vexlanLink"></a><a id="vexlanPost"></a>'
    }</script>`,
  })
  const opener = await window.open({ initialSettings: { supportMultipleWindows: true } })
  await opener.run(({ answers }) => {
    answers.onCreateWindow = () => true
  })
  await opener.load(site.url('/'))
  await (await opener.web(site.url('/'))).click('button')
  const [{ windowId }] = (await opener.event('onCreateWindow')) as [CreateWindowAction]
  const page = await window.open({ windowId })
  await page.event('onLoadStop')
  const planted = await page.run(async ({ view }) => {
    const greeting = new Promise((resolve) => view.onPageMessage('greeting', resolve))
    await view.evaluateJavascript('vexlan.send("greeting", document.querySelectorAll("a").length)')
    return greeting
  })
  assert.equal(planted, 3)
})

test('a page that writes to its console without end is heard only so far, and never learns of it', async (t) => {
  const site = await startTestSite(t, {
    '/': `<title>Quiet</title><script>
      const isOwn = console.log.name === 'log' && String(console.log).includes('[native code]')
      for (let line = 1; line <= 20_000; line++) console.log(line)
      console.error = (text) => { document.title = text }
      console.error(isOwn ? 'Heard' : 'Caught')
    </script>`,
  })
  const page = await window.open()
  await page.load(site.url('/'))
  await page.event('onTitleChanged', 'Heard')
  const heard = await page.run(({ recorded }) =>
    recorded.flatMap(([name, message]) =>
      name === 'onConsoleMessage' ? [(message as { message: string }).message] : [],
    ),
  )
  assert.deepEqual(
    [heard[0], ...heard.slice(-2)],
    ['1', '5000', '5000 lines in 10 seconds: the next ones are left out.'],
  )
})
