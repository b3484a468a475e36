import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { JSHandle, Page } from 'puppeteer-core'
import type { PagePluginCommand } from '../app/userscripts/runtime/plugin_commands.ts'
import type { PressedPlace, WantedMenu } from '../protocol/page_reports.ts'
import { eventually } from './eventually.ts'
import type { ScriptedTestPage, TestScripts } from './page_scripts_window.ts'
import type { OpenPage } from './page_window.ts'
import { openPageWindow, TestPage } from './test_pages.ts'
import { startTestSite } from './test_site.ts'

declare const testScripts: TestScripts
const { browser } = await openPageWindow('tests/page_scripts_window.ts')

/** A page with our scripts in it, and what they have told the window. */
class ScriptedPage extends TestPage {
  static async open(): Promise<ScriptedPage> {
    const page = await browser.window.evaluateHandle(() => testScripts.open())
    return new ScriptedPage(browser, page as unknown as JSHandle<OpenPage>)
  }

  inWindow<A extends unknown[], R>(work: (page: ScriptedTestPage, ...details: A) => R, ...details: A) {
    return this.run(work as never, ...details) as Promise<Awaited<R>>
  }

  command(plugin: string, command: string, argument = {}) {
    const asked: PagePluginCommand = { plugin, command, arguments: argument }
    return this.inWindow((page, given) => page.command(given), asked)
  }

  /** Waits for a report, and forgets it and all before it: they are the answer. */
  async until(name: string, value?: unknown): Promise<ScriptedTestPage['said'][number][]> {
    return this.inWindow(
      async ({ said }, wantedName, wantedValue) => {
        const givesUpAt = performance.now() + 60_000
        for (;;) {
          const found = said.findIndex(
            ([each, told]) =>
              each === wantedName && (wantedValue === undefined || JSON.stringify(told) === wantedValue),
          )
          if (found >= 0) return said.splice(0, found + 1)
          if (performance.now() > givesUpAt) throw new Error(`no ${wantedName} among ${JSON.stringify(said)}`)
          await new Promise((resolve) => setTimeout(resolve, 5))
        }
      },
      name,
      value === undefined ? undefined : JSON.stringify(value),
    )
  }
}

test('what a person does in any frame is reported; what the page makes up or a person types is not', async (t) => {
  const site = await startTestSite(t, {
    '/': `<body style="margin:0;height:3000px"><iframe style="border:0" width=300 height=200></iframe><input>
      <script>
        document.querySelector('iframe').src = location.href.replace('127.0.0.1', 'localhost') + 'frame'
        addEventListener('keydown', (event) => { if (event.key === 'b') event.preventDefault() })
        for (const type of ['pointerdown', 'keydown', 'wheel', 'scroll', 'input']) {
          const options = { bubbles: true, key: 'F1', deltaY: 1 }
          const kind = { pointerdown: PointerEvent, keydown: KeyboardEvent, wheel: WheelEvent }[type] ?? Event
          document.body.dispatchEvent(new kind(type, options))
        }
      </script>`,
    '/frame': '<body style="margin:0">frame',
  })
  const page = await ScriptedPage.open()
  await page.load(site.url('/'))
  const web = await page.web(site.url('/'))
  await page.until('edgeColors')
  await web.mouse.click(20, 30)
  const clicks = [...(await page.until('pointer')), ...(await page.until('pointer'))]
  assert.deepEqual(
    clicks.flatMap(([name, value, isMainFrame]) => {
      const { phase, x, y } = value as Record<string, unknown>
      return name === 'pointer' ? [[phase, x, y, isMainFrame]] : []
    }),
    [
      ['down', 20, 30, false],
      ['up', 20, 30, false],
    ],
  )

  await web.mouse.move(400, 400)
  await web.mouse.wheel({ deltaY: -50 })
  await page.until('overscroll', { x: 0, y: 0, clampedX: false, clampedY: true })
  await web.mouse.wheel({ deltaY: 50 })
  await page.until('scroll', { x: 0, y: 50 })

  await page.focus()
  await web.type('input', 'secret')
  await web.keyboard.down('Control')
  await web.keyboard.press('b')
  await web.keyboard.press('m')
  await web.keyboard.up('Control')
  await web.keyboard.press('Escape')
  const keys = []
  while (keys.length < 3) keys.push(...(await page.until('key')).filter(([name]) => name === 'key'))
  assert.deepEqual(
    keys.map(([, value]) => {
      const { key, ctrlKey, handled } = value as Record<string, unknown>
      return [key, ctrlKey, handled]
    }),
    [
      ['b', true, true],
      ['m', true, false],
      ['Escape', false, false],
    ],
  )
})

test('a page is told to be worked in by what a person does there, not by scrolling, marking words and links', async (t) => {
  const site = await startTestSite(t, {
    '/': `<body style="height:3000px"><a href="#there">there</a><span>words</span><a class="button" href="#">add</a>
      <button>more</button><script>
        addEventListener('keydown', (event) => { if (event.key === 'ArrowLeft') event.preventDefault() })
      </script>`,
  })
  const page = await ScriptedPage.open()
  const works: ((web: Page) => Promise<void>)[] = [
    (web) => web.click('button'),
    (web) => web.click('.button'),
    (web) => web.keyboard.press('a'),
    (web) => web.keyboard.press('ArrowLeft'),
  ]
  for (const [index, work] of works.entries()) {
    const url = site.url(`/?${index}`)
    await page.load(url)
    const web = await page.web(url)
    await page.focus()
    for (const key of ['ArrowDown', ' ', 'Tab', 'PageUp'] as const) await web.keyboard.press(key)
    await web.click('a')
    await web.click('span', { count: 2 })
    // Longer than a press is given to mark something.
    await web.evaluate(async () => {
      await new Promise((resolve) => setTimeout(resolve, 600))
      scrollTo(0, 1234)
    })
    await page.until('scroll', { x: 0, y: 1234 })
    assert.equal(await page.inWindow((each) => each.isWorkedIn()), false)
    await work(web)
    await eventually(() => page.inWindow((each) => each.isWorkedIn()), true)
  }
})

/** Notes in `seen` whatever a page can notice of scripts that are not its own, and gives wrong answers to them. */
const spy = `<script>
  const seen = []
  const note = (what) => { seen[seen.length] = what }
  const names = ['vexlan', 'vexlanLink', 'vexlanPost', '__vexlanWebViewPluginHost', 'vexlanUserscript',
    '__vexlanWebViewPluginHostProbeResult', 'vexlan_webview_plugin_bridge', 'vexlan_webview_plugin_translation_http']
  for (const place of [window, parent, top]) {
    for (const name of names) {
      try { if (place[name] !== undefined) note(name) } catch {}
      try { place.postMessage({ name, version: 2, kind: 'event', pluginId: 'browser_page_identity' }, '*') } catch {}
    }
  }
  for (const type of ['error', 'unhandledrejection', 'securitypolicyviolation', 'input', 'focusin', 'scroll']) {
    addEventListener(type, () => note(type), true)
  }
  new MutationObserver((changes) => {
    for (const { target } of changes) if (document.readyState === 'complete') note('changed ' + target.nodeName)
  }).observe(document, { subtree: true, childList: true, attributes: true, characterData: true })
  new PerformanceObserver((list) => {
    for (const { name } of list.getEntries()) if (!name.endsWith('/frame')) note('loaded ' + name)
  }).observe({ type: 'resource' })
  customElements.define('x-spy', class extends HTMLElement {
    constructor() { super(); if (document.readyState === 'complete') note('copied') }
  })
  function poison() {
    const methods = [[JSON, 'stringify'], [JSON, 'parse'], [Array.prototype, 'map'], [Array.prototype, 'push'],
      [Document.prototype, 'querySelector'], [Document.prototype, 'querySelectorAll'], [Node.prototype, 'cloneNode'],
      [EventTarget.prototype, 'addEventListener'], [Promise.prototype, 'then'], [Map.prototype, 'get'],
      [Element.prototype, 'closest'], [Element.prototype, 'getAttribute'], [Date, 'now'], [window, 'getComputedStyle']]
    for (const [owner, name] of methods) owner[name] = () => { note('called ' + name); return 'forged' }
    Object.defineProperty(document, 'title', { get() { note('read title'); return 'forged' } })
    for (const name of ['ok', 'then', 'pluginId']) {
      Object.defineProperty(Object.prototype, name, { set() { note('set ' + name) }, get() { note('get ' + name) } })
    }
  }
</script>`

test('a hostile page calls every name, plants elements and replaces built-ins, and learns and changes nothing', async (t) => {
  const text = '<p>Some words of a longer text, which goes on, as articles do, for quite a while.</p>'.repeat(
    12,
  )
  const planted = `<form id="__vexlanWebViewPluginHost"><input name="invokePluginCommand"><input name="runScript"></form>
    <a id="vexlan" href="foo:x"></a><img name="title"><img name="querySelector"><iframe name="vexlanLink"></iframe>`
  const head = '<title>True</title><link rel="icon" href="data:,"><link rel="manifest" href="/manifest">'
  const site = await startTestSite(t, {
    '/before': `${head}${spy}<script>poison()</script>${planted}<article><x-spy></x-spy>${text}</article>`,
    '/after': `${head}${spy}<article><x-spy></x-spy>${text}</article>
      <iframe src="/frame"></iframe><script>onload = () => setTimeout(poison)</script>`,
    '/frame': spy,
    '/manifest': '{"icons":[{"src":"big.png"}]}',
  })
  for (const path of ['/before', '/after']) {
    const page = await ScriptedPage.open()
    await page.load(site.url(path))
    await page.until('edgeColors')
    const snapshot = await page.command('browser_page_identity', 'getSnapshot')
    const { title, icons } = (snapshot.ok ? snapshot.value : {}) as {
      title: string
      icons: { href: string }[]
    }
    assert.deepEqual([title, icons.at(-1)?.href], ['True', site.url('/big.png')], path)
    assert.equal(await page.inWindow((each) => each.probe()), 'True', path)
    assert.match((await page.inWindow((each) => each.article())).plainText, /^Some words/, path)
    const edits = await page.command('browser_page_interaction', 'hasPendingFormEdits')
    assert.deepEqual(edits, { ok: true, value: false }, path)

    const web = await page.web(site.url(path))
    for (const frame of web.frames()) {
      if (frame.name() === 'vexlanLink') continue
      assert.equal(await frame.evaluate('seen.join()'), '', `${path} ${frame.url()}`)
    }
  }
})

test("a page's manifest is loaded only for whoever asks for it", async (t) => {
  let requests = 0
  const site = await startTestSite(t, {
    '/': '<link rel="manifest" href="/manifest">',
    '/manifest': (_, response) => {
      requests++
      response.end('{"icons":[{"src":"big.png"}]}')
    },
  })
  const page = await ScriptedPage.open()
  await page.load(site.url('/'))
  await page.until('pageIdentitySnapshot')
  assert.equal(requests, 0)
  await page.command('browser_page_identity', 'getSnapshot')
  assert.equal(requests, 1)
})

test('our scripts are known to work in a page, also after a link that leads nowhere', async (t) => {
  const site = await startTestSite(t, {
    '/': '<a href="/nothing">on</a>',
    '/nothing': (_, response) => response.writeHead(204).end(),
  })
  const page = await ScriptedPage.open()
  const isConfirmed = () => page.inWindow((each) => each.isConfirmed())
  await page.load(site.url('/'))
  await eventually(isConfirmed, true)
  await page.forgetEvents()
  await (await page.web(site.url('/'))).click('a')
  await page.event('onLoadStart', site.url('/nothing'))
  await eventually(isConfirmed, true)
})

test('where a page may run no scripts, ours do all the same: keys for the window are heard once', async (t) => {
  const site = await startTestSite(t, {
    '/file': (_, response) =>
      response
        .writeHead(200, { 'content-type': 'text/html', 'content-security-policy': 'sandbox' })
        .end('text'),
    '/mail': '<iframe sandbox srcdoc="mail" width=300 height=200></iframe>',
  })
  for (const path of ['/file', '/mail']) {
    const page = await ScriptedPage.open()
    await page.load(site.url(path))
    const web = await page.web(site.url(path))
    await page.focus()
    await web.mouse.click(40, 40)
    await web.keyboard.press('F5')
    const said = await page.until('windowKey', 'reload')
    assert.deepEqual(
      said.filter(([name]) => name === 'pointer').map(([, value]) => (value as { phase: string }).phase),
      ['down', 'up'],
      path,
    )
    await web.keyboard.press('Escape')
    const heard = (await page.until('key')).map(([name]) => name)
    assert.deepEqual(
      heard.filter((name) => /key/i.test(name)),
      ['key'],
    )
  }
})

test('links to other programs are held back and told, with whether a person wanted it', async (t) => {
  const site = await startTestSite(t, {
    '/': `<a href="foo:clicked">open</a><button>open</button><script>
      document.querySelector('button').onclick = () => {
        location.assign('foo:handler')
        setTimeout(() => location.assign('foo:timer'))
      }</script>`,
  })
  const page = await ScriptedPage.open()
  await page.load(site.url('/'))
  const web = await page.web(site.url('/'))
  await web.click('a')
  await page.until('trustedActivation', { isTopLevel: true, targetUri: 'foo:clicked' })
  await page.until('externalLink', { url: 'foo:clicked', userInitiated: true })
  await web.click('button')
  await page.until('externalLink', { url: 'foo:handler', userInitiated: true })
  await page.until('externalLink', { url: 'foo:timer', userInitiated: false })
  assert.equal(web.url(), site.url('/'))
})

test('a menu is wanted on links and where nothing is, unless the page or the engine has one that serves', async (t) => {
  const site = await startTestSite(t, {
    '/': `<a href="/own" oncontextmenu="return false">own</a> <a href="/link">link</a> <h1>plain</h1>
      <img id="alone" width=20 height=20><input value="typed"><input type="checkbox"><button>press</button><b id="marked">marked</b>
      <a href="/image"><img width=20 height=20></a>`,
  })
  const page = await ScriptedPage.open()
  await page.load(site.url('/'))
  const web = await page.web(site.url('/'))
  const right = { button: 'right' } as const
  for (const place of ['[href="/own"]', '[href="/link"]', 'h1', '#alone', 'input', '[type=checkbox]'])
    await web.click(place, right)
  await web.click('input', { count: 2 })
  await web.click('button', right)
  await web.click('#marked', { count: 2 })
  await web.click('#marked', right)
  await web.click('[href="/image"] img', right)
  const wanted: PressedPlace[] = []
  while (wanted.length < 5) {
    const [, menu] = (await page.until('contextMenu')).at(-1) ?? []
    wanted.push((menu as WantedMenu).place)
  }
  const plain = { type: 'UNKNOWN_TYPE' }
  assert.deepEqual(wanted, [
    { type: 'SRC_ANCHOR_TYPE', extra: site.url('/link') },
    plain,
    plain,
    plain,
    { type: 'SRC_IMAGE_ANCHOR_TYPE', extra: site.url('/image') },
  ])
})

test('what a page suggests for a text field can be chosen by key and by mouse', async (t) => {
  const site = await startTestSite(t, {
    '/': `<form><input list=cities style="position: fixed; left: 20px; top: 20px; width: 200px"></form>
      <datalist id=cities><option>Berlin<option>Bern<option>Rome</datalist>
      <script>
        heard = []
        for (const type of ['click', 'change', 'submit']) addEventListener(type, () => heard.push(type), true)
      </script>`,
  })
  const page = await ScriptedPage.open()
  await page.load(site.url('/'))
  const web = await page.web(site.url('/'))
  const state = () =>
    web.evaluate(() => [
      document.querySelector('input')?.value,
      (globalThis as unknown as { heard: string[] }).heard,
    ])
  await page.focus()
  await web.type('input', 'ber')
  for (const key of ['ArrowDown', 'ArrowDown', 'Enter'] as const) await web.keyboard.press(key)
  assert.deepEqual(await state(), ['Bern', ['change']])

  // What comes only after a letter is offered too.
  await web.evaluate(() => {
    const add = () => document.querySelector('datalist')?.append(new Option('Oslo'))
    document.querySelector('input')?.addEventListener('input', () => setTimeout(add), { once: true })
  })
  await web.locator('input').fill('')
  await web.type('input', 'osl')
  await web.waitForSelector('[popover]')
  for (const key of ['ArrowDown', 'Enter'] as const) await web.keyboard.press(key)
  assert.deepEqual((await state())[0], 'Oslo')
  await web.evaluate(() => (globalThis as unknown as { heard: string[] }).heard.splice(0))

  // The field has the keyboard: a press shows all.
  await web.mouse.click(60, 30)
  await web.mouse.click(60, 60)
  assert.deepEqual(await state(), ['Berlin', ['click', 'change']])
  assert.equal(await web.evaluate(() => document.querySelector('[popover]')), null)
})

test('what was entered and not sent counts for the whole page', async (t) => {
  const form = '<form onsubmit="event.preventDefault()"><input name=q><button>go</button></form>'
  const site = await startTestSite(t, {
    '/': `${form}<iframe src="/frame"></iframe>`,
    '/frame': '<input name=inner>',
  })
  const page = await ScriptedPage.open()
  const hasEdits = async () => {
    const result = await page.command('browser_page_interaction', 'hasPendingFormEdits')
    return result.ok && result.value
  }
  await page.load(site.url('/'))
  const web = await page.web(site.url('/'))
  assert.equal(await hasEdits(), false)
  await page.focus()
  await web.type('[name=q]', 'half a sen')
  await web.frames()[1]?.type('input', 'inside')
  await eventually(hasEdits, true)

  await web.click('button')
  assert.equal(await hasEdits(), true, 'the frame still holds some')
  await web.evaluate(() => document.querySelector('iframe')?.remove())
  await eventually(hasEdits, false)
})

test('a new copy of a document gets its texts and places back, also those that come late; never a password', async (t) => {
  const content = `<form><input name=q><input type=password name=p><textarea></textarea></form>
    <div style="height:50px;overflow:auto"><p style="height:900px">list</p></div><p style="height:3000px">long</p>`
  const site = await startTestSite(t, {
    '/': `<main>${content}</main>`,
    '/late': `<main></main><script>
      setTimeout(() => { document.querySelector('main').innerHTML = \`${content}\` }, 300)
    </script>`,
    '/asked-for': `<main></main><script>
      onkeydown = () => { document.querySelector('main').innerHTML = \`${content}\` }
    </script>`,
    '/editor': `<main id=mail contenteditable></main><script>
      mail.addEventListener('input', () => setTimeout(() => {
        mail.innerHTML = '<p><br></p>'
        document.title = 'ready'
      }, 50), { once: true })
    </script>`,
  })
  const page = await ScriptedPage.open()
  await page.load(site.url('/'))
  const web = await page.web(site.url('/'))
  await page.focus()
  await web.type('[name=p]', 'hunter2')
  await web.type('[name=q]', 'half a sen')
  await web.type('textarea', 'two\nlines')
  // As pages do that show a password, or send something they have made of it.
  await web.evaluate(() => {
    const [shown, password] = document.querySelectorAll('input')
    const copy = Object.assign(document.createElement('input'), { id: 'copy' })
    shown?.form?.append(copy)
    copy.onclick = () => {
      copy.value = password?.value ?? ''
    }
  })
  await web.click('#copy')
  // As pages do that draw a form anew with each choice.
  await web.evaluate(() => {
    const field = document.querySelector('input')
    field?.replaceWith(field.cloneNode())
  })
  await web.evaluate(() => {
    scrollTo(0, 1200)
    document.querySelector('div')?.scrollTo(0, 70)
  })
  await page.until('stateChanged')
  await web.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))))
  const state = await page.run(({ view }) => view.askPage('documentState'))
  assert.doesNotMatch(JSON.stringify(state), /hunter/)

  const openCopy = async (url: string) => {
    const copy = await ScriptedPage.open()
    await copy.load(url)
    await copy.run(({ view }, given) => view.askPage('restoreDocumentState', given), state)
    const shown = () =>
      copy.run(({ view }) =>
        view.evaluateJavascript(
          `[scrollY, document.querySelector('div')?.scrollTop,
            ...[...document.querySelectorAll('input, textarea')].map(({ value }) => value)]`,
        ),
      )
    return { copy, shown }
  }
  const late = await openCopy(site.url('/late'))
  await eventually(late.shown, [1200, 70, 'half a sen', '', 'two\nlines'])

  // Who has gone on by themselves stays where they are, and still gets the texts.
  const askedFor = await openCopy(site.url('/asked-for'))
  await askedFor.copy.focus()
  await (await askedFor.copy.web(site.url('/asked-for'))).keyboard.press('Shift')
  await eventually(askedFor.shown, [0, 0, 'half a sen', '', 'two\nlines'])

  const editor = await ScriptedPage.open()
  await editor.load(site.url('/editor'))
  const mail = { kind: 'editable', index: 0, name: '', id: 'mail', value: 'half a mail', before: '' }
  const given = { scrollPlaces: [], fields: [mail] }
  await editor.run(({ view }, state) => view.askPage('restoreDocumentState', state), given)
  const written = () =>
    editor.run(({ view }) => view.evaluateJavascript('[document.title, mail.innerText.trim()]'))
  await eventually(written, ['ready', 'half a mail'])
})

test('the colours at the edges follow the page', async (t) => {
  const site = await startTestSite(t, {
    '/': `<style>body { margin: 0; height: 100vh; background: rgb(0 0 0 / 50%) } .night { background: #000 !important }</style>
      <header style="height:60px;background:#123456"></header>
      <footer style="position:fixed;inset:auto 0 0;height:60px"></footer>`,
  })
  const page = await ScriptedPage.open()
  await page.load(site.url('/'))
  await page.until('edgeColors', [0xff123456, 0xff7f7f7f])
  const web = await page.web(site.url('/'))
  await web.evaluate(() => document.body.classList.add('night'))
  await page.until('edgeColors', [0xff123456, 0xff000000])
  // The body's colour goes on below its end.
  await web.evaluate(() => {
    document.querySelector('footer')?.remove()
    document.body.style.cssText = 'height: 50vh; background: #abcdef !important'
  })
  await page.until('edgeColors', [0xff123456, 0xffabcdef])
  // What comes without any event, such as a notice and its end.
  await web.evaluate(() => {
    const notice = document.createElement('div')
    notice.style.cssText = 'position: fixed; inset: auto 0 0; height: 40px; background: #445566'
    document.querySelector('header')?.append(notice)
    const changeForever = () => {
      document.querySelector('header')?.setAttribute('data-at', String(performance.now()))
      requestAnimationFrame(changeForever)
    }
    changeForever()
  })
  await page.until('edgeColors', [0xff123456, 0xff445566])
  await web.evaluate(() => document.querySelector('header > div')?.remove())
  await page.until('edgeColors', [0xff123456, 0xffabcdef])
  // Around a dialog, the page is darker.
  await web.evaluate(() => {
    const dialog = document.createElement('dialog')
    document.body.append(dialog)
    dialog.innerHTML = '<style>::backdrop { background: #000000 !important }</style>Are you sure?'
    dialog.showModal()
  })
  await page.until('edgeColors', [0xff000000, 0xff000000])
  await web.evaluate(() => document.querySelector('dialog')?.close())
  await page.until('edgeColors', [0xff123456, 0xffabcdef])
  // A page that follows the system says nothing of it either.
  await web.evaluate(() => {
    document.documentElement.style.colorScheme = 'light dark'
    document.body.style.cssText = 'background: light-dark(#fedcba, #abcdef) !important'
  })
  await page.until('edgeColors', [0xff123456, 0xfffedcba])
  await web.emulateMediaFeatures([{ name: 'prefers-color-scheme', value: 'dark' }])
  await page.until('edgeColors', [0xff123456, 0xffabcdef])
  // It may say beside its styles that it does, and have no colour of its own.
  await web.evaluate(() => {
    document.documentElement.style.colorScheme = ''
    document.body.style.cssText = 'background: none !important'
    document.head.insertAdjacentHTML('beforeend', '<meta name="color-scheme" content="light dark">')
  })
  await page.until('edgeColors', [0xff123456, 0xff121212])
})

test('the colours at the edges are told as soon as a page is seen, though much of it is still to come', async (t) => {
  const site = await startTestSite(t, {
    '/before': '<body style="background:#000">Before',
    '/': (_request, response) => {
      response.writeHead(200, { 'content-type': 'text/html' })
      response.write('<body style="background:#123456">The rest comes later')
    },
  })
  const page = await ScriptedPage.open()
  await page.load(site.url('/before'))
  await page.until('edgeColors', [0xff000000, 0xff000000])
  await page.run(({ view }, url) => void view.loadUrl({ url }), site.url('/'))
  await page.until('edgeColors', [0xff123456, 0xff123456])
})

test('an image of another site is read in the name of the page, which could only show it', async (t) => {
  const dot = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1 1"><path d="M0 0h1v1H0z"/></svg>'
  const images = await startTestSite(t, {
    '/icon': (_, response) => response.writeHead(200, { 'content-type': 'image/png' }).end('image'),
    '/dot': (_, response) => response.writeHead(200, { 'content-type': 'image/svg+xml' }).end(dot),
  })
  const site = await startTestSite(t, {
    '/': 'page',
    '/strict': `<meta http-equiv="content-security-policy" content="img-src *; connect-src 'none'">`,
  })
  const page = await ScriptedPage.open()
  await page.load(site.url('/'))
  const answers = [images.url('/icon'), images.url('/none'), 'file:///etc/hostname'].map(async (url) => {
    const result = await page.command('browser_page_identity', 'fetchAsset', { url })
    return result.ok && result.value
  })
  assert.deepEqual(await Promise.all(answers), [
    { ok: true, base64: btoa('image'), mimeType: 'image/png' },
    { ok: false, reason: 'http_error' },
    { ok: false, reason: 'invalid_url' },
  ])
  // Pages may show pictures that their scripts must not load.
  await page.load(site.url('/strict'))
  const shown = await page.command('browser_page_identity', 'fetchAsset', { url: images.url('/dot') })
  assert.deepEqual(shown.ok && shown.value, { ok: true, base64: btoa(dot), mimeType: '' })
})

test('an article is whole, whatever its parts are called, and nothing around it comes in', async (t) => {
  const words = 'Some words of a longer text, which goes on, as articles do, for quite a while.'
  const chapter = (name: string) =>
    `<section><h2>${name}</h2>${`<p>${name}: ${words}</p>`.repeat(3)}</section>`
  const lines = ['if', ' then']
  const editor = ['let x', '', 'x = 1']
  const site = await startTestSite(t, {
    '/': `<!doctype html><title>Packages</title><style>.line { display: block } pre > div { font: 9px/9px monospace; height: 9px }</style><main><article>
      <a href="#sponsoring-packages" style="position: absolute; width: 1px; height: 1px; overflow: hidden">Jump to sponsors</a>${chapter('Making')}<section id="sponsoring-packages"><h2>Sponsoring</h2><p>${words}</p></section>${chapter('Testing')}
      <div class="sidebar"><p>Note: ${words}</p></div><p>Said <span class="nopopups">ah</span> and <span><span class="nopopups">oh</span></span> by all. ${words}</p><div>The <acronym>UN</acronym> has <u>one</u>. ${words}</div><dl><dt class="subheader">Term</dt><dd>${words}</dd></dl>
      <div><div>Owner:</div><div><a href="/ann">Ann</a></div></div>
      <div class="related"><h2>Related</h2><p>${words}</p></div>
      <table><tr><td><pre>1\n2</pre><td><pre>${lines.map((line) => `<span class="line">${line}</span>`).join('')}</pre></table>
      <pre><span class="line"><div>1</div><div>2</div><div>3</div></span>${editor.map((line) => `<div>${line}</div>`).join('')}<span class="line" style="visibility: hidden"><p>XX<p>XX</span></pre>
      ${chapter('Ending')}</article><aside><h2>Trending</h2><a href="/">${words}</a></aside></main><footer><p>${words}</p></footer>`,
  })
  const page = await ScriptedPage.open()
  await page.load(site.url('/'))
  const { plainText, contentHtml } = await page.inWindow((each) => each.article())
  const known = plainText.replaceAll(words, '…').split('\n')
  assert.deepEqual(
    known.filter((line) => !/^(Making|Testing|Ending)/.test(line)),
    [
      'Sponsoring',
      '…',
      'Note: …',
      'Said ah and oh by all. …',
      'The UN has one. …',
      'Term',
      '…',
      'Owner:',
      'Ann',
      ...lines,
      ...editor,
    ],
  )
  assert.doesNotMatch(contentHtml, /data-vexlan/)
})

test('a manual is read from its first chapter to its last, not only the longest one', async (t) => {
  const words = 'Some words of a longer text, which goes on, as articles do, for quite a while.'
  const chapter = (name: string, content: string) =>
    `<div class="chapter"><h2>${name}<a href="#it">¶</a><span class="mw-editsection">[edit]</span></h2>
      <div class="body">${content}</div></div>`
  const site = await startTestSite(t, {
    '/': `<!doctype html><title>Manual</title><div id="top"><p>Site: ${words}</p></div><div id="content">
      ${chapter('Name', `<p>${words}</p><p><ruby>漢<rp>(</rp><rt>かん</rt><rp>)</rp>字<rt>じ</rt></ruby>です</p>`)}${chapter('Options', `<div>${`<p>${words}</p>`.repeat(30)}</div>`)}
      ${chapter('Examples', `<div><span class="copybutton" style="font-family: monospace">>>></span><pre>run it</pre></div><p>${words}</p>`)}</div><div id="bottom"><p>About: ${words}</p></div>`,
  })
  const page = await ScriptedPage.open()
  await page.load(site.url('/'))
  const { plainText } = await page.inWindow((each) => each.article())
  const known = plainText.replaceAll(words, '…').replace(/(…\n)+/g, '…\n')
  assert.equal(known, 'Name\n…\n漢字(かんじ)です\nOptions\n…\nExamples\nrun it\n…')
})

test('of an interface, each line that declares something is read, also where all its names are links', async (t) => {
  const words = 'Some words of a longer text, which goes on, as articles do, for quite a while.'
  const method = (name: string, text: string) =>
    `<details open><summary><section><h4 class="code">fn <a href="/${name}">${name}</a>(&amp;<a href="/Self">self</a>) -> <a href="/Next">Next</a></h4></section></summary>
      <div>${text} <a href="/${name}">Read more</a></div></details>`
  const site = await startTestSite(t, {
    '/': `<!doctype html><title>Chain - Manual</title><style>.code, code { font-family: monospace }
        p code { display: inline-block; white-space: pre-wrap } .label { display: none }</style>
      <nav><h2>Chain</h2><a href="/">${words}</a></nav><main><p>Joins what follows.</p><h1>Struct Chain</h1>
      <pre>pub struct Chain { <span class="comment">/* private */</span> }</pre>
      <details open><summary class="label">Expand</summary><div><p>Links <code>A</code>, then <code>B</code>.</p></div></details>
      <h2 id="made">Made by</h2><div>${method('chain', 'Chains two.')}${method('rev', 'Turns it.')}</div>
      <section id="source"><h2>Source</h2><p>The repository is <a href="/">code.valley.example/libraries/chains</a></p></section>
      <h2 id="traits">Traits</h2><div>${method('next', words.repeat(20))}${method('fold', `<p>${words}</p>`.repeat(9))}${method('last', 'Ends it.')}</div></main>`,
  })
  const page = await ScriptedPage.open()
  await page.load(site.url('/'))
  const { plainText } = await page.inWindow((each) => each.article())
  const known = plainText.replaceAll(words, '…').replace(/(…\n?)+/g, '… ')
  const declared = (name: string) => `fn ${name}(&self) -> Next`
  assert.deepEqual(known.split('\n'), [
    'Joins what follows.',
    'Struct Chain',
    'pub struct Chain { /* private */ }',
    'Links A, then B.',
    'Made by',
    ...[declared('chain'), 'Chains two. Read more', declared('rev'), 'Turns it. Read more'],
    ...['Source', 'The repository is code.valley.example/libraries/chains'],
    'Traits',
    ...[
      declared('next'),
      '…  Read more',
      declared('fold'),
      '… Read more',
      declared('last'),
      'Ends it. Read more',
    ],
  ])
})

test('what leads into an article and what stands below its pictures is read, in the order of the page', async (t) => {
  const words = 'Some words of a longer text, which goes on, as articles do, for quite a while.'
  const site = await startTestSite(t, {
    '/': `<!doctype html><title>Floods | Post</title><div class="top">Warm today. <b>Paper of the valley</b></div><div>
      <header><p>Section</p><h1>Floods</h1><div class="intro"><p>The river came early this year.</p></div>
      <p class="author">By Ann</p><ul class="share"><li>Send</li></ul></header>
      <div class="picture"><img src="/a.png" width="300" height="200"><div class="picture-caption">The mill (Ann)</div></div>
      <div class="body">${`<div>${words}</div>`.repeat(9)}<div>Yes.</div><div class="related"><p>${words}</p></div>
        <div class="extra"><p>A short note for all</p></div><div>See the <b class="guimenu">File</b> list: <div><a href="/list">the list</a></div></div>${`<div>${words}</div>`.repeat(9)}</div>
      <div><a href="/">More floods</a></div></div><div id="footer"><p>All rights reserved. ${words}</p></div>`,
  })
  const page = await ScriptedPage.open()
  await page.load(site.url('/'))
  const { plainText } = await page.inWindow((each) => each.article())
  assert.deepEqual(
    plainText
      .replaceAll(words, '…')
      .replace(/(…\n)*…/g, '…')
      .split('\n'),
    [
      'The river came early this year.',
      'The mill (Ann)',
      '…',
      'Yes.',
      'A short note for all',
      'See the File list:',
      'the list',
      '…',
    ],
  )
})

test('short headings, notes and tables of links belong to a manual as well, up to its end', async (t) => {
  const words = 'Some words of a longer text, which goes on, as articles do, for quite a while.'
  const text = `<p>${words}</p>`.repeat(9)
  const heading = (number: number, name: string) =>
    `<div class="part"><label><a href="#${number}">${number}</a></label><h4>${name}</h4></div>`
  const site = await startTestSite(t, {
    '/': `<!doctype html><title>Floods and mills of the valley | Manual</title><ul>${`<li><a href="/">${words}</a>`.repeat(9)}</ul>
      <main><h1>Floods and mills of the valley<a href="#top">\uf0c1</a></h1><h2>Floods and mills of the valley came early, as we will see</h2><div class="js-ad-section">
      ${heading(1, 'Terms')}${text}<div role="note" class="navigation">Main text: <a href="/">Terms and all their meanings</a></div>
      ${heading(2, 'Use')}<p><span class="guimenu">File</span> opens all<a href="#n1">[1]</a><x-note>Unseen.</x-note>. ${words}</p>${text}
      <table><tr><td>type<td><a href="/">std::shared_pointer_of_all</a><tr><td>function<td><a href="/">std::make_shared</a></table>
      <h3 id="more">More</h3>${text}<aside><p>Examples:</p><ul><li><a href="/">All mills of the upper valley</a></ul></aside><h3 id="items">Items</h3>
      <div class="item">One. ${words}</div><div class="item">Two. ${words}</div>${text}<div class="item">Last of all</div></div>
      <hr><div><div id="n1">[1] But one</div></div></main><div id="bottom"><p>About: ${words}</p></div>
      <script>document.querySelector('x-note').attachShadow({ mode: 'open' }).innerHTML = '*'</script>`,
  })
  const page = await ScriptedPage.open()
  await page.load(site.url('/'))
  const { title, plainText } = await page.inWindow((each) => each.article())
  const known = plainText.replaceAll(words, '…').replace(/(…\n)+/g, '…\n')
  assert.deepEqual(
    [title, ...known.split('\n')],
    [
      'Floods and mills of the valley',
      'Floods and mills of the valley came early, as we will see',
      ...['1', 'Terms', '…', 'Main text: Terms and all their meanings'],
      ...['2', 'Use', 'File opens all[1]. …'],
      ...['type | std::shared_pointer_of_all', 'function | std::make_shared'],
      ...['More', '…', 'Examples:', 'All mills of the upper valley', 'Items'],
      ...['One. …', 'Two. …', 'Last of all', '[1] But one'],
    ],
  )
})

test('a short chapter is found by its own name, without the contents and the hidden help of its manual', async (t) => {
  const links = '<li><a href="/">Another chapter of the manual, with a long name</a>'.repeat(30)
  const site = await startTestSite(t, {
    '/': `<!doctype html><html class="sidebar-visible"><title>Locks - Manual of all mills of the valley</title>
      <div hidden><h2>Keys</h2><p>Press the right arrow to go to the next chapter, and the left one to go back.</p></div>
      <nav class="sidebar"><ol>${links}</ol></nav><div><div class="menu-bar"><h1>Manual of all mills of the valley</h1></div>
      <main><h2>Locks</h2><p>Each lock lifts a boat, slowly.</p><ul><li><a href="/">Gates</a></ul></main></div>`,
  })
  const page = await ScriptedPage.open()
  await page.load(site.url('/'))
  const { title, plainText } = await page.inWindow((each) => each.article())
  assert.deepEqual(
    [title, ...plainText.split('\n')],
    ['Locks', 'Locks', 'Each lock lifts a boat, slowly.', 'Gates'],
  )
})

test('what stands in a frame is read where a person sees it, and nothing that is hidden at this size', async (t) => {
  const words = 'Some words of a longer text, which goes on, as articles do, for quite a while.'
  const letter = `<style>aside { display: none } p.label { position: absolute; left: -999px }</style><title>Mail: Leak</title><h2>Leak</h2><aside>Hidden note</aside><p class="label">Label
    <p>Dear Ann, the <b>boiler</b> leaks. <a href="answer">Answer</a><input value="typed"><iframe src="/inner"></iframe>`
  const beside = `<iframe src="/tracker" width="1" height="1"></iframe><iframe src="/tracker" style="display: none"></iframe>
    <iframe src="/tracker" style="position: absolute; left: -900px"></iframe><div style="width: 0; overflow: hidden"><iframe src="/tracker"></iframe></div>`
  const site = await startTestSite(t, {
    '/mail': `<!doctype html><title>Mail</title><style>.list { display: none } .menu { position: absolute; left: -900px }</style>
      <div class="menu"><p>${words}<img src="/menu"></div><p role="toolbar"><a href="/">Reply</a></p><div class="list"><table>${`<tr><td>Other letter: ${words}`.repeat(9)}</table></div>
      <iframe src="/letter"></iframe><div style="height: 3000px"></div><iframe id="other"></iframe>${beside}
      <script>document.querySelector('#other').src = location.href.replace('127.0.0.1', 'localhost').replace('mail', 'elsewhere')</script>`,
    '/letter': letter,
    '/inner': '<p>Yours, Ben',
    '/elsewhere': '<p>From another site',
    '/tracker': `<p>Tracker: ${words}`,
    '/article': `<!doctype html><title>Floods</title><main><h1>Floods</h1>${`<p>${words} ${words}</p>`.repeat(20)}</main><iframe src="/advert"></iframe>`,
    '/advert': '<p>Buy boots',
    '/office': '<title>Office</title><frameset cols="200,*"><frame src="/advert"><frame src="/inner">',
  })
  const page = await ScriptedPage.open()
  await page.load(site.url('/mail'))
  const { title, plainText, contentHtml } = await page.inWindow((each) => each.article())
  assert.deepEqual(
    [title, ...plainText.split('\n')],
    ['Leak', 'Leak', 'Dear Ann, the boiler leaks. Answer', 'Yours, Ben', 'From another site'],
  )
  assert.doesNotMatch(contentHtml, /menu/)
  assert.match(contentHtml, new RegExp(`<a href="${site.url('/answer')}">`))

  await page.load(site.url('/article'))
  const read = await page.inWindow(async (each) => [
    await each.article(),
    await each.article({ isWhole: true }),
  ])
  assert.deepEqual(
    read.map((article) => article.plainText.split('\n').at(-1)?.replaceAll(words, '…')),
    ['… …', 'Buy boots'],
  )

  await page.load(site.url('/office'))
  const office = await page.inWindow((each) => each.article())
  assert.deepEqual([office.title, office.plainText], ['Office', 'Buy boots\nYours, Ben'])
})

test('an article is found in its page, with its formulas, lists and source', async (t) => {
  const text =
    '<p>Some words of a longer text, which goes on, as articles do, for quite a while. </p>'.repeat(12)
  const formula = `<span class="katex"><span><math><mi>x</mi><annotation encoding="application/x-tex">x^2</annotation></math></span>
    <span aria-hidden="true">x2</span></span>`
  const site = await startTestSite(t, {
    '/': `<html lang="en"><title>Squares - A Book of Shapes</title><meta name="author" content="Ann"><h1>A Book of Shapes</h1><form>
      <input name="children"><nav><a href="/">Menu</a></nav>
      <main><h1>Squares</h1>${text}<ol><li>one</li><li><p>two</p></li></ol><pre>if\n  then</pre><p>Take ${formula}.</p>${text}</main></form>`,
  })
  const page = await ScriptedPage.open()
  await page.load(site.url('/'))
  const { url, title, byline, lang, plainText, renderedContent, contentHtml } = await page.inWindow((each) =>
    each.article(),
  )
  assert.deepEqual([url, title, byline, lang], [site.url('/'), 'Squares', 'Ann', 'en'])
  assert.match(renderedContent, /\n\n1\. one\n2\. two\n\nif\n {2}then\n\nTake x\^2\.\n\nSome/)
  assert.match(plainText, /\none\ntwo\nif\n {2}then\nTake x\^2\.\nSome/)
  assert.doesNotMatch(contentHtml, /Menu|x2/)
})
