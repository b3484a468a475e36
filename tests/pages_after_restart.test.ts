import assert from 'node:assert/strict'
import { rmSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { after, test } from 'node:test'
import { setTimeout as pause } from 'node:timers/promises'
import type { ElementHandle, KeyInput, Page } from 'puppeteer-core'
import type { PageLoadFailure } from '../app/browser/tabs/load_failure.ts'
import { buildTestWindow } from './build_test_window.ts'
import { eventually } from './eventually.ts'
import { filesWith } from './files_with.ts'
import type { TestLifecycle } from './page_lifecycle_window.ts'
import type { TestTabs } from './tabs_window.ts'
import { drawn, filesNaming, newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'
import { form, TimedWindow, whatIsThere } from './timed_window.ts'

declare const testTabs: TestTabs
declare const testLifecycle: TestLifecycle

const folder = await buildTestWindow('tests/page_lifecycle_window.ts')
after(() => rmSync(folder, { recursive: true }))

test('a half-filled form is back after a restart, be its page given by a worker or by a site that answers only later', async (t) => {
  let isDown = false
  let isFrameSlow = false
  const site = await startTestSite(t, {
    '/': (request, response) =>
      isDown
        ? void request.socket.destroy()
        : void response
            .writeHead(200, { 'content-type': 'text/html' })
            .end(`<iframe src="/frame"></iframe>${form}`),
    '/frame': (_, response) => {
      if (!isFrameSlow) response.writeHead(200, { 'content-type': 'text/html' }).end('<input>')
    },
  })
  const workerSite = await startTestSite(t, {
    '/': `<script>navigator.serviceWorker.oncontrollerchange = () => { document.title = 'ready' }
      navigator.serviceWorker.register('/worker.js')</script>`,
    '/worker.js': (_, response) =>
      response.writeHead(200, { 'content-type': 'text/javascript' }).end(`
        const headers = { 'content-type': 'text/html' }
        onactivate = (event) => event.waitUntil(clients.claim())
        onfetch = (event) => event.respondWith(new Response('<title>worker</title><input>', { headers }))`),
  })
  const profile = newProfile()
  const window = await TimedWindow.open(t, folder, { profile })
  const given = await window.openTab(workerSite.url('/'))
  await eventually(async () => (await window.page(workerSite.url('/'))).title(), 'ready')
  await window.load(workerSite.url('/form'))
  await window.type(workerSite.url('/form'), 'from the worker')
  await window.untilStored(given, 'from the worker')
  const late = await window.openTab(site.url('/'))
  await window.type(site.url('/'), 'half a sen')
  const frame = await (await window.page(site.url('/'))).waitForFrame(site.url('/frame'))
  await frame.type('input', 'in a frame')
  await window.untilStored(late, 'half a sen')
  await window.untilStored(late, 'in a frame')
  await window.killAll()

  isDown = true
  isFrameSlow = true
  const again = await TimedWindow.open(t, folder, { profile })
  await again.run(() => testTabs.until(() => testTabs.tabInFront().state.error))
  await again.pass(5)
  isDown = false
  await again.run(() => testTabs.tabInFront().navigation.reload())
  await again.run(() => testTabs.until(() => !testTabs.tabInFront().state.error))
  const latePage = await again.page(site.url('/'))
  await eventually(() => whatIsThere(latePage), [0, 'half a sen'])
  // While a page is still coming, the engine may take back what only a script has scrolled.
  await again.untilStored(late, '1234', () => latePage.evaluate(() => scrollTo(0, 1234)))
  await again.untilStored(late, 'in a frame')
  await again.showTab(given)
  const givenPage = await again.page(workerSite.url('/form'))
  await eventually(() => whatIsThere(givenPage), [0, 'from the worker'])
})

const answerToForm =
  (refuse: (response: ServerResponse) => void) =>
  ({ method }: IncomingMessage, response: ServerResponse): void => {
    if (method === 'POST')
      response
        .writeHead(200, { 'content-type': 'text/html', 'cache-control': 'no-store' })
        .end('<input name="who">')
    else refuse(response)
  }

test('what was written in pages that were left is back after a restart, also behind a form that has to be sent again', async (t) => {
  const site = await startTestSite(t, {
    '/answer':
      '<title>answer</title><body style="height:5000px"><input name="answer"><a href="/gone">gone</a>',
    '/gone': ({ socket }) => void socket.destroy(),
    '/first': '<form method="post" action="/second"><input name="from"><button>Next</button></form>',
    '/second': answerToForm((response) => response.writeHead(404).end('Not found')),
    '/begin': '<form method="post" action="/go-on"><input name="from"><button>Next</button></form>',
    '/go-on': answerToForm((response) => response.writeHead(303, { location: '/begin' }).end()),
  })
  const profile = newProfile()
  const window = await TimedWindow.open(t, folder, { profile })
  const forum = await window.openTab(site.url('/answer'))
  await window.type(site.url('/answer'), 'half an answer')
  const forumPage = await window.page(site.url('/answer'))
  await forumPage.evaluate(() => scrollTo(0, 900))
  await window.untilStored(forum, '900')
  await forumPage.evaluate(() => document.querySelector('a')?.click())
  await window.run(() => testTabs.until(() => testTabs.tabInFront().state.error))
  await window.untilStored(forum, 'half an answer')
  const steps = [
    { form: site.url('/first'), answer: site.url('/second') },
    { form: site.url('/begin'), answer: site.url('/go-on') },
  ]
  const tickets: string[] = []
  for (const { form, answer } of steps) {
    const ticket = await window.openTab(form)
    tickets.push(ticket)
    await window.type(form, 'Harbour')
    await window.untilStored(ticket, 'Harbour')
    await (await window.page(form)).click('button')
    await window.until(answer)
    await window.type(answer, 'Ada')
    await window.untilStored(ticket, 'Ada')
  }
  await window.killAll()

  const again = await TimedWindow.open(t, folder, { profile })
  for (const [index, { form, answer }] of steps.entries()) {
    await again.run((id) => testTabs.activateTab(id), tickets[index] ?? '')
    // There nobody answers who hasn't sent the form.
    const end = () =>
      again.run(() => (testTabs.tabInFront().state.error as PageLoadFailure | undefined)?.endedBy)
    await eventually(end, 'answered')
    // What had come instead is closed.
    const isOpen = () => again.browser.chromium.targets().some((target) => target.url() === form)
    await eventually(isOpen, false)
    await again.run(() => testTabs.tabInFront().navigation.go(-1))
    await again.until(form)
    const first = await again.page(form)
    await eventually(() => whatIsThere(first), [0, 'Harbour'])
    await first.click('button')
    await again.until(answer)
    const second = await again.page(answer)
    await eventually(() => whatIsThere(second), [0, 'Ada'])
  }
  await again.run((id) => testTabs.activateTab(id), forum)
  await again.run(() => testTabs.until(() => testTabs.tabInFront().state.error))
  await again.run(() => testTabs.tabInFront().navigation.go(-1))
  await again.until(site.url('/answer'))
  const left = await again.page(site.url('/answer'))
  await eventually(() => whatIsThere(left), [900, 'half an answer'])
})

test('who goes back after a restart stays there, though the page goes elsewhere with each choice', async (t) => {
  const choices = '<option>one<option>two</select>'
  const site = await startTestSite(t, {
    '/': `<form action="/list"><select name="order" onchange="this.form.submit()">${choices}</form>`,
    '/list': `<select onchange="location = '/end'">${choices}`,
    '/end': 'end',
  })
  const profile = newProfile()
  const window = await TimedWindow.open(t, folder, { profile })
  const [first, second, end] = [site.url('/'), site.url('/list?order=two'), site.url('/end')]
  const tab = await window.openTab(first)
  for (const [from, to] of [
    [first, second],
    [second, end],
  ] as const) {
    const page = await window.page(from)
    await window.focusPage()
    await page.focus('select')
    await page.keyboard.press('ArrowDown')
    await window.until(to)
  }
  await window.untilStored(tab, 'two')
  await window.killAll()

  const again = await TimedWindow.open(t, folder, { profile })
  await again.untilLoaded(tab)
  for (const url of [second, first]) {
    await again.run(() => testTabs.tabInFront().navigation.go(-1))
    const page = await again.page(url)
    await eventually(() => page.evaluate(() => document.querySelector('select')?.value), 'two')
    await again.untilLoaded(tab)
    assert.equal(page.url(), url)
  }
})

test('what an editor enters by itself is kept as it stands', async (t) => {
  const site = await startTestSite(t, {
    '/': `<p contenteditable>note: </p><script>
      const note = document.querySelector('p')
      note.onbeforeinput = (event) => {
        event.preventDefault()
        note.append(event.data)
      }</script>`,
  })
  const window = await TimedWindow.open(t, folder, { profile: newProfile() })
  const tab = await window.openTab(site.url('/'))
  const page = await window.page(site.url('/'))
  await drawn(page)
  await page.click('p')
  for (const [typed, text] of [
    ['first', 'note: first'],
    [' second', 'note: first second'],
  ] as const) {
    await page.keyboard.type(typed)
    await window.untilStored(tab, text)
  }
})

test('what was written goes back into its own field, wherever that stands by then, and never into another', async (t) => {
  const row = (name: string) => `<tr><td>${name}</td><td><input name="sum"></td></tr>`
  const named = (id: string, label: string) => `<label for="${id}">${label}</label><input id="${id}">`
  const title = '<input class="title">'
  const pages = [
    `${title}<input type="search"><table>${row('Ada')}${row('Ben')}</table>
      ${named('el-id-17-1', 'From')}${named('el-id-17-2', 'To')}`,
    `<input type="search"><table>${row('Cy')}${row('Ada')}${row('Ben')}</table>
      ${named('el-id-42-1', 'Over')}${named('el-id-42-2', 'From')}${named('el-id-42-3', 'To')}
      <button onclick='outerHTML = ${JSON.stringify(title)}'>New</button>`,
  ]
  const site = await startTestSite(t, {
    '/': (_, response) =>
      response
        .writeHead(200, { 'content-type': 'text/html' })
        .end(pages.length > 1 ? pages.shift() : pages[0]),
  })
  const profile = newProfile()
  const window = await TimedWindow.open(t, folder, { profile })
  const tab = await window.openTab(site.url('/'))
  const page = await window.page(site.url('/'))
  await window.focusPage()
  await page.type('.title', 'a title')
  await page.type('tr:nth-child(2) input', 'for Ben')
  await page.type('#el-id-17-2', 'Oslo')
  await window.untilStored(tab, 'Oslo')
  await window.killAll()

  const again = await TimedWindow.open(t, folder, { profile })
  await again.untilLoaded(tab)
  const restored = await again.page(site.url('/'))
  const values = () => restored.$$eval('input', (fields) => fields.map(({ value }) => value))
  await eventually(values, ['', '', '', 'for Ben', '', '', 'Oslo'])
  await drawn(restored)
  await restored.click('button')
  await eventually(values, ['', '', '', 'for Ben', '', '', 'Oslo', 'a title'])
})

/** What a row or a label says changes while somebody writes there; each is back as it was in a new copy of the page. */
const calculated = `<style>section { display: inline-block }</style>
  <section id="order"><table>${'<tr><td><input name="item"><td><input name="count"><td><input name="price"><td class="sum">0.00<td><input name="note">'.repeat(3)}</table></section>
  <section id="asked"><table><tr><td><input name="width"><td><input name="height"><td class="area">0<td><button>=</button></table></section>
  <section id="left">${'<p><label><b>9</b> left <input maxlength="9"></label>'.repeat(2)}</section>
  <section id="wrong"><ul><li><i></i>Street <input name="street"> <input name="town"></ul></section>
  <section id="article"><article><b>0 of 3 items</b><ul><li>Pen <input name="pens"></ul><input name="remark"></article></section>
  <section id="drawn"></section>
  <section id="chat"><article><b>Ada</b> <input name="message"><button>Ben</button></article></section>
  <section id="cards"><article><b>one</b> <input name="answer"></article></section>
  <script>
    const at = (selector) => document.querySelector(selector)
    for (const row of document.querySelectorAll('#order tr')) row.oninput = () => {
      const [, count, price] = row.querySelectorAll('input')
      row.querySelector('.sum').textContent = (count.value * price.value).toFixed(2)
    }
    at('#asked button').onclick = () => {
      const [width, height] = document.querySelectorAll('#asked input')
      at('.area').textContent = width.value * height.value
    }
    for (const label of document.querySelectorAll('#left label')) label.oninput = ({ target }) => {
      label.firstChild.textContent = 9 - target.value.length
    }
    at('[name=street]').oninput = ({ target }) => { at('i').textContent = /\\d/.test(target.value) ? '' : 'Number missing. ' }
    at('[name=pens]').onchange = () => { at('#article b').textContent = '1 of 3 items' }
    at('#drawn').onchange = () => {
      const [boxes = '', each = ''] = [...document.querySelectorAll('#drawn input')].map(({ value }) => value)
      at('#drawn').innerHTML = \`<table><tr><td><input name="boxes" value="\${boxes}"><td><input name="each" value="\${each}"><td>\${boxes * each}</table>\`
    }
    at('#drawn').onchange()
    at('#chat button').onclick = () => {
      at('#chat b').textContent = 'Ben'
      at('[name=message]').value = ''
    }
    at('[name=answer]').onkeydown = ({ key, target }) => {
      if (key !== 'Enter') return
      at('#cards b').textContent = 'two'
      target.value = ''
    }
  </script>`

test('what was written is back in its row though the page has changed what the row says, and not in another entry', async (t) => {
  const site = await startTestSite(t, { '/': calculated })
  const profile = newProfile()
  const window = await TimedWindow.open(t, folder, { profile })
  const tab = await window.openTab(site.url('/'))
  const page = await window.page(site.url('/'))
  await window.focusPage()
  await drawn(page)
  const write = async (selector: string, text: string) => {
    await page.click(selector)
    await page.keyboard.type(text)
  }
  await write('#order tr:nth-child(2) [name=count]', '40')
  await write('#order tr:nth-child(2) [name=price]', '68')
  await write('#order tr:nth-child(2) [name=note]', 'soon')
  await write('#order tr:nth-child(3) [name=item]', 'hose')
  await write('[name=width]', '3')
  await write('[name=height]', '4')
  await page.click('#asked button')
  await write('#left p:nth-child(2) input', 'four')
  await write('[name=street]', 'Quay')
  await write('[name=town]', 'Oslo')
  await write('[name=pens]', '5')
  await write('[name=remark]', 'blue')
  await write('[name=boxes]', '6')
  await page.keyboard.press('Tab')
  await write('[name=each]', '7')
  await page.keyboard.press('Tab')
  await write('[name=message]', 'for Ada')
  await page.click('#chat button')
  await write('[name=message]', 'for Ben')
  await write('[name=answer]', 'un')
  await page.keyboard.press('Enter')
  await page.keyboard.type('deux')
  const values = (restored: Page) =>
    restored.$$eval('section', (parts) =>
      Object.fromEntries(
        parts.map((part) => [part.id, [...part.querySelectorAll('input')].map(({ value }) => value).join()]),
      ),
    )
  const kept = {
    order: ',,,,,40,68,soon,hose,,,',
    asked: '3,4',
    left: ',four',
    wrong: 'Quay,Oslo',
    article: '5,blue',
    drawn: '6,7',
  }
  assert.deepEqual(await values(page), { ...kept, chat: 'for Ben', cards: 'deux' })
  await window.untilStored(tab, 'deux')
  await window.killAll()

  const again = await TimedWindow.open(t, folder, { profile })
  await again.untilLoaded(tab)
  const restored = await again.page(site.url('/'))
  await eventually(() => values(restored), { ...kept, chat: '', cards: '' })
  // By now the page has changed its rows once more.
  await again.focusPage()
  await drawn(restored)
  await restored.click('[name=item]')
  await restored.keyboard.type('pump')
  await again.untilStored(tab, 'pump')
  await again.killAll()

  const last = await TimedWindow.open(t, folder, { profile })
  await last.untilLoaded(tab)
  const restoredTwice = await last.page(site.url('/'))
  const order = `pump${kept.order}`
  await eventually(() => values(restoredTwice), { ...kept, order, chat: '', cards: '' })
  await drawn(restoredTwice)
  await restoredTwice.click('#chat button')
  await eventually(() => values(restoredTwice), { ...kept, order, chat: 'for Ben', cards: '' })
})

/** One keeps a text of its own and hears only of what is typed or pasted; one lives in a frame; one has only paragraphs. */
const editors = `<input autofocus><textarea name="to" style="opacity: 0; width: 10px"></textarea><div contenteditable style="white-space: pre"></div>
<section class="codex-editor__redactor"></section><iframe></iframe><iframe src="/comment"></iframe><script>
  const recipient = document.querySelector('input')
  recipient.oninput = () => {
    if (!recipient.value.endsWith(',')) return
    document.querySelector('textarea').value += recipient.value
    recipient.value = ''
  }
  const editor = document.querySelector('div')
  var text = 'Dear all,'
  let isAllMarked = false
  const draw = () => setTimeout(() => { editor.textContent = text })
  document.onselectionchange = () => {
    isAllMarked = document.hasFocus() && document.activeElement === editor && String(getSelection()) === text
  }
  editor.onbeforeinput = (event) => {
    event.preventDefault()
    const { inputType, data, dataTransfer } = event
    if (inputType !== 'insertFromPaste') text += data ?? '\\n'
    else text = (isAllMarked ? '' : text) + dataTransfer.getData('text/plain')
    draw()
  }
  draw()
  setTimeout(() => {
    const letter = document.querySelector('iframe').contentDocument
    letter.write('<body contenteditable>')
    letter.close()
    letter.body.onpaste = (event) => {
      event.preventDefault()
      letter.body.innerHTML = event.clipboardData.getData('text/html')
    }
  }, 300)
  const paragraphs = document.querySelector('section')
  const addParagraph = (text = '') => {
    const paragraph = document.createElement('div')
    paragraph.contentEditable = true
    paragraph.textContent = text
    paragraphs.append(paragraph)
    return paragraph
  }
  addParagraph().style.height = '20px'
  paragraphs.onkeydown = (event) => {
    if (event.key !== 'Enter') return
    event.preventDefault()
    addParagraph().focus()
  }
  paragraphs.onpaste = (event) => {
    event.preventDefault()
    const pasted = new DOMParser().parseFromString(event.clipboardData.getData('text/html'), 'text/html')
    paragraphs.replaceChildren()
    for (const { textContent } of pasted.querySelectorAll('p')) addParagraph(textContent)
  }
</script>`

test('what was written with editors is in them again after a restart and after Back, with its form, and is what they send', async (t) => {
  const site = await startTestSite(t, {
    '/': editors,
    '/comment': '<p contenteditable style="height: 20px">',
    '/later': 'later',
  })
  const profile = newProfile()
  const window = await TimedWindow.open(t, folder, { profile })
  const tab = await window.openTab(site.url('/'))
  await window.focusPage()
  const page = await window.page(site.url('/'))
  const written = (shown: Page) =>
    shown.evaluate(() => [
      (globalThis as unknown as { text: string }).text,
      document.querySelector('div')?.textContent,
      ...[...document.querySelectorAll('iframe')].map(
        (frame) => frame.contentDocument?.querySelector('[contenteditable]')?.innerHTML,
      ),
      [...document.querySelectorAll('section > div')].map(({ textContent }) => textContent),
      document.querySelector('textarea')?.value,
      document.activeElement?.localName,
    ])
  await drawn(page)
  await page.click('div')
  await page.keyboard.type(' hello')
  await page.keyboard.press('Enter')
  await page.keyboard.type('there')
  await page.click('section > div')
  await page.keyboard.type('one')
  await page.keyboard.press('Enter')
  await page.keyboard.type('two')
  await page.type('input', 'Ada,')
  const comment = await page.waitForFrame(site.url('/comment'))
  const letter = await page.waitForFrame((frame) => frame !== page.mainFrame() && frame !== comment)
  await letter.locator('[contenteditable]').click()
  await page.keyboard.type('a ')
  await page.keyboard.down('Control')
  await page.keyboard.press('b')
  await page.keyboard.up('Control')
  await page.keyboard.type('letter')
  await comment.click('p')
  await page.keyboard.type('agreed')
  const text = 'Dear all, hello\nthere'
  const kept = [text, text, 'a <b>letter</b>', 'agreed', ['one', 'two'], 'Ada,', 'input']
  await window.untilStored(tab, '<b>letter</b>')
  await window.untilStored(tab, 'agreed')
  await window.killAll()

  const again = await TimedWindow.open(t, folder, { profile })
  await again.untilLoaded(tab)
  await again.focusPage()
  const restored = await again.page(site.url('/'))
  await eventually(() => written(restored), kept)
  await (await restored.waitForFrame(site.url('/comment'))).click('p')
  await restored.keyboard.press('End')
  await restored.keyboard.type('!')
  await again.untilStored(tab, 'agreed!')
  await again.load(site.url('/later'))
  await again.run(() => testTabs.tabInFront().navigation.go(-1))
  await again.untilLoaded(tab)
  await again.focusPage()
  const back = await again.page(site.url('/'))
  await eventually(() => written(back), kept.with(3, 'agreed!'))
})

/** What stands in an editor, and what of it comes back where that is not all. */
const looks: readonly (readonly [string, string?])[] = [
  [
    '<table border="1" cellpadding="6" width="400" align="center" style="border-collapse: collapse"><colgroup><col width="120" span="2"></colgroup><tbody><tr valign="top"><th colspan="2" rowspan="2" bgcolor="#eeeeee">A</th></tr></tbody></table>',
  ],
  ['<img src="/photo" width="200" height="100">'],
  ['<ol type="a" start="3" reversed=""><li value="7">B</li></ol>'],
  ['<p dir="rtl" lang="ar" align="right"><font color="#cc0000" face="Georgia" size="5">C</font></p>'],
  ['<p style="position: relative; --mark: red; color: var(--mark)">D</p>'],
  [
    '<p style="color: red; position: fixed;" data-mce-style="position: fixed">E</p>',
    '<p style="color: red;">E</p>',
  ],
  ['<p style="color: red; background-image: url(/load);">F</p>', '<p style="color: red;">F</p>'],
  ['<p style="--a: u\\72l(/load); color: red;">G</p>', '<p style="color: red;">G</p>'],
  ['<p style="color: red; background: var(--a) url(/load);">H</p>', '<p>H</p>'],
  [
    '<table background="/load"><tbody><tr><td>I</td></tr></tbody></table>',
    '<table><tbody><tr><td>I</td></tr></tbody></table>',
  ],
  ['<img src="/none" onerror="run()" width="20">', '<img src="/none" width="20">'],
  ['<a href=" java\nscript:run()" ping="/load">J</a>', '<a>J</a>'],
  ['<input type="hidden" value="secret"><link rel="stylesheet" href="/load"><script>run()</script>', ''],
]
/** Such an editor shows a text in wrappings, and reads it without. */
const wrapped = `<p><span data-slate-node="text"><span data-slate-leaf="true"><b style="color: red">K</b></span></span><span data-slate-void="true" style="position: relative"><span id="w-e-image-container-1" style="width: 200px"><img src="/photo" style="width: 100%"></span><span data-slate-spacer="true">\ufeff</span></span></p>
<div class="table-container"><table width="100%"><colgroup><col width="120"></colgroup><tbody><tr><td>L</td></tr></tbody></table></div>`
const unwrapped = `<p><b style="color: red">K</b><img src="/photo" style="width: 200px"></p>
<table width="100%"><colgroup><col width="120"></colgroup><tbody><tr><td width="120">L</td></tr></tbody></table>`

test('what was written with an editor looks the same after a restart, and nothing in it runs or loads', async (t) => {
  const site = await startTestSite(t, {
    '/': `<div contenteditable></div><div contenteditable id="w-e-textarea-1"></div><script>
      for (const editor of document.querySelectorAll('div'))
        editor.onpaste = (event) => {
          event.preventDefault()
          // Whatever has another type comes from elsewhere, and loses its styles.
          editor.innerHTML = event.clipboardData.getData('x-tinymce/html')
        }</script>`,
  })
  const profile = newProfile()
  const window = await TimedWindow.open(t, folder, { profile })
  const tab = await window.openTab(site.url('/'))
  await window.focusPage()
  const page = await window.page(site.url('/'))
  await drawn(page)
  const written = [looks.map(([html]) => `<section>${html}</section>`).join(''), wrapped]
  for (const [index, html] of written.entries()) {
    await page.focus(`div:nth-of-type(${index + 1})`)
    await page.evaluate((given) => {
      const editor = document.activeElement as HTMLElement
      editor.onbeforeinput = (event) => {
        event.preventDefault()
        editor.innerHTML = given
      }
    }, html)
    await page.keyboard.type('x')
  }
  await window.untilStored(tab, '>J<')
  await window.untilStored(tab, '>L<')
  await window.killAll()

  const again = await TimedWindow.open(t, folder, { profile })
  await again.untilLoaded(tab)
  const restored = await again.page(site.url('/'))
  const shown = () =>
    restored.evaluate(() => [
      ...[...document.querySelectorAll('section')].map(({ innerHTML }) => innerHTML),
      document.querySelector('div:nth-of-type(2)')?.innerHTML,
    ])
  await eventually(shown, [...looks.map(([html, kept = html]) => kept), unwrapped])
})

test('a mail comes back in the same blocks, whatever its page has put first into the editor', async (t) => {
  const firsts = {
    heading: '<h1>Rules</h1>',
    list: '<ul><li>one</li><li>two</li></ul>',
    table: '<table><tbody><tr><td>a</td><td>b</td></tr></tbody></table>',
    quotation: '<blockquote><p>said</p></blockquote>',
    code: '<pre>let a</pre>',
    picture: '<p><img src="/dot.png" alt="dot"></p>',
    box: '<div><h2>Rules</h2><p>of the house</p></div>',
    words: 'Hello <b>you</b>',
  }
  const drafts = Object.entries(firsts).map(([name, first]) => [
    name,
    `${first}<p>No smoking</p><div>Ann</div>`,
  ])
  const editorsWith = (kind: string) =>
    drafts
      .map(([name, draft]) => `<div contenteditable id="${kind}-${name}" class="${kind}">${draft}</div>`)
      .join('')
  // The second kind puts in by itself what is pasted.
  const site = await startTestSite(t, {
    '/': `${editorsWith('plain')}${editorsWith('mce-content-body')}<script>
      for (const editor of document.querySelectorAll('.mce-content-body'))
        editor.onpaste = (event) => {
          event.preventDefault()
          document.execCommand('insertHTML', false, event.clipboardData.getData('text/html'))
        }
    </script>`,
  })
  const profile = newProfile()
  const window = await TimedWindow.open(t, folder, { profile })
  const tab = await window.openTab(site.url('/'))
  await window.focusPage()
  const page = await window.page(site.url('/'))
  const written = (shown: Page) =>
    shown.$$eval('[contenteditable]', (all) => all.map(({ id, innerHTML }) => [id, innerHTML]))
  await drawn(page)
  for (const [id] of await written(page)) {
    await page.click(`#${id} > p:nth-last-child(2)`)
    await page.keyboard.press('End')
    await page.keyboard.type(` in ${id}`)
  }
  const kept = ['plain', 'mce-content-body'].flatMap((kind) =>
    drafts.map(([name, draft]) => [
      `${kind}-${name}`,
      draft?.replace('smoking', `smoking in ${kind}-${name}`),
    ]),
  )
  assert.deepEqual(await written(page), kept)
  await window.untilStored(tab, 'in mce-content-body-words')
  await window.killAll()

  const again = await TimedWindow.open(t, folder, { profile })
  await again.untilLoaded(tab)
  await again.focusPage()
  const restored = await again.page(site.url('/'))
  await eventually(() => written(restored), kept)
})

/** How a text comes into an editor without being typed: what the page does itself, and what the person does. */
const untyped: Readonly<
  Record<string, { readonly script?: string; readonly act: (page: Page, text: string) => Promise<void> }>
> = {
  'pasted by key': {
    // A place for it is made with the key, before the paste comes.
    script: `editor.onkeydown = ({ ctrlKey, key }) => {
        if (!ctrlKey || key !== 'v') return
        editor.innerHTML = '<div>place</div>'
        getSelection().selectAllChildren(editor.firstChild)
      }`,
    act: (page) => pressWithControl(page, 'KeyV', 'Paste'),
  },
  'pasted from a menu': { act: (page) => pressWithControl(page, 'F13', 'Paste') },
  dropped: {
    script: `editor.ondrop = (event) => {
        event.preventDefault()
        enter(event.dataTransfer)
      }`,
    act: drop,
  },
  'dropped where the engine enters it': { act: drop },
  'brought back by key': {
    script: `editor.onkeydown = (event) => {
        if (!event.ctrlKey || event.key !== 'z') return
        event.preventDefault()
        editor.textContent = editor.ariaLabel
      }`,
    act: (page) => pressWithControl(page, 'KeyZ'),
  },
  // The page shows its next text there.
  'not the person’s': {
    script: `editor.onkeydown = ({ ctrlKey, key }) => { if (ctrlKey && key === 'c') editor.textContent = editor.ariaLabel }`,
    act: (page) => pressWithControl(page, 'KeyC'),
  },
}

async function pressWithControl(page: Page, key: KeyInput, ...commands: string[]): Promise<void> {
  await page.keyboard.down('Control')
  await page.keyboard.press(key, { commands })
  await page.keyboard.up('Control')
}

async function drop(page: Page, text: string): Promise<void> {
  const session = await page.createCDPSession()
  const { x, y } = (await (await page.$(`[aria-label="${text}"]`))?.clickablePoint()) ?? { x: 0, y: 0 }
  const data = { items: [{ mimeType: 'text/plain', data: text }], dragOperationsMask: 1 }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await session.send('Input.dispatchDragEvent', { type, x, y, data })
}

test('a text that came into an editor without being typed is back after a restart', async (t) => {
  const editorFor = ([text, { script = '' }]: [string, { readonly script?: string }]) =>
    `<div contenteditable aria-label="${text}" style="height: 40px"></div><script>{
      const editor = document.querySelector('div:last-of-type')
      const enter = (data) => {
        const text = data.getData('text/plain')
        setTimeout(() => { editor.textContent = text })
      }
      editor.onpaste = (event) => {
        event.preventDefault()
        enter(event.clipboardData)
      }
      ${script}
    }</script>`
  const site = await startTestSite(t, { '/': Object.entries(untyped).map(editorFor).join('') })
  const profile = newProfile()
  const window = await TimedWindow.open(t, folder, { profile })
  const tab = await window.openTab(site.url('/'))
  const page = await window.page(site.url('/'))
  const texts = (shown: Page) =>
    shown.$$eval('div', (editors) => editors.map(({ textContent }) => textContent))
  await drawn(page)
  const all = Object.keys(untyped)
  for (const [index, [text, { act }]] of Object.entries(untyped).entries()) {
    await window.browser.window.evaluate((copied) => navigator.clipboard.writeText(copied), text)
    await window.focusPage()
    await page.click(`[aria-label="${text}"]`)
    await act(page, text)
    await eventually(async () => (await texts(page))[index], text)
    if (text !== all.at(-1)) await window.untilStored(tab, `"value":"${text}"`)
  }
  await window.pass(1)
  await window.killAll()

  const again = await TimedWindow.open(t, folder, { profile })
  await again.untilLoaded(tab)
  await again.focusPage()
  const restored = await again.page(site.url('/'))
  await eventually(() => texts(restored), all.with(-1, ''))
})

test('an editor that is written in part by part is whole again after a restart, or left to what its page has kept', async (t) => {
  const editor = (more = '') =>
    `<article contenteditable="false"><h1 contenteditable></h1><p role="button">Write here</p>${more}</article>`
  const site = await startTestSite(t, {
    '/': `${editor()}${editor('<figure>Choose a picture</figure>')}<script>
      const add = (after, text = '') => {
        const next = document.createElement('p')
        next.contentEditable = true
        next.textContent = text
        after.after(next)
        return next
      }
      onkeydown = (event) => {
        if (event.key !== 'Enter') return
        event.preventDefault()
        add(event.target).focus()
      }
      document.onpaste = (event) => {
        event.preventDefault()
        const pasted = new DOMParser().parseFromString(event.clipboardData.getData('text/html'), 'text/html')
        const [title, ...others] = [...pasted.body.children].map((line) => line.textContent)
        event.target.textContent = title
        for (const text of others.reverse()) add(event.target, text)
      }</script>`,
  })
  const profile = newProfile()
  const window = await TimedWindow.open(t, folder, { profile })
  const tab = await window.openTab(site.url('/'))
  const page = await window.page(site.url('/'))
  const written = (shown: Page) =>
    shown.$$eval('article', (articles) =>
      articles.map((article) =>
        [...article.querySelectorAll('[contenteditable]')].map(({ textContent }) => textContent),
      ),
    )
  await window.focusPage()
  for (const title of (await page.$$('h1')).reverse()) {
    await title.focus()
    for (const line of ['Title', 'one', 'two']) {
      await page.keyboard.type(line)
      if (line !== 'two') await page.keyboard.press('Enter')
    }
  }
  const all = ['Title', 'one', 'two']
  assert.deepEqual(await written(page), [all, all])
  await window.untilStored(tab, 'two')
  await window.killAll()

  const again = await TimedWindow.open(t, folder, { profile })
  await again.untilLoaded(tab)
  const restored = await again.page(site.url('/'))
  await eventually(() => written(restored), [all, ['']])
})

test('an older copy that a page has kept itself does not take the place of what was written since', async (t) => {
  const written = 'Dear Ben, bring the table. The story is here: http://story.test/'
  const picture = '<img src="data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=">'
  const cases = [
    { copy: 'Dear Ben, bring the table. The story is here:', isOlder: true },
    { copy: 'Dear Ben, bri', isOlder: true },
    { copy: 'Dear Ben, The story is here:', isOlder: true },
    { copy: 'Dear Ben, bring the chairs. The story is here:', isOlder: false },
    { copy: 'The table is here. Dear Ben, bring the story:', isOlder: false },
    { copy: `Dear Ben, bring the table. ${picture}`, isOlder: false },
  ]
  let isCopied = false
  const editor = (text: string) => `<div contenteditable>${text}</div>`
  const framed = (text: string) => `<iframe></iframe><script>{
    const letter = document.querySelector('iframe').contentDocument
    letter.write(${JSON.stringify(`<body contenteditable>${text}`)})
    letter.close()
  }</script>`
  const site = await startTestSite(t, {
    '/': (_, response) => {
      const texts = cases.map(({ copy }) => (isCopied ? copy : ''))
      response.setHeader('content-type', 'text/html')
      response.end(texts.map(editor).join('') + framed(texts[0] ?? ''))
    },
  })
  const profile = newProfile()
  const window = await TimedWindow.open(t, folder, { profile })
  const tab = await window.openTab(site.url('/'))
  const page = await window.page(site.url('/'))
  await window.focusPage()
  await drawn(page)
  const editors = async (shown: Page): Promise<ElementHandle<HTMLElement>[]> => {
    const letter = await shown.waitForFrame((frame) => frame !== shown.mainFrame())
    return [...(await shown.$$('div')), ...(await letter.$$('body'))]
  }
  const texts = async (shown: Page) =>
    Promise.all((await editors(shown)).map((place) => place.evaluate(({ innerHTML }) => innerHTML)))
  const all = [...cases, 'framed'].map((_, index) => `${written}${index}`)
  for (const [index, place] of (await editors(page)).entries()) {
    await place.click()
    await page.keyboard.type(all[index] ?? '')
  }
  await window.untilStored(tab, all.at(-1) ?? '')
  await window.killAll()

  isCopied = true
  const again = await TimedWindow.open(t, folder, { profile })
  await again.untilLoaded(tab)
  await again.focusPage()
  const restored = await again.page(site.url('/'))
  const expected = all.map((text, index) => (cases[index]?.isOlder === false ? cases[index].copy : text))
  await eventually(() => texts(restored), expected)
  await (await editors(restored)).at(-1)?.click()
  await restored.keyboard.press('End')
  await restored.keyboard.type('!')
  await again.untilStored(tab, `${all.at(-1)}!`)
  await again.killAll()

  isCopied = false
  const last = await TimedWindow.open(t, folder, { profile })
  await last.untilLoaded(tab)
  await last.focusPage()
  const empty = await last.page(site.url('/'))
  await eventually(() => texts(empty), all.with(-1, `${all.at(-1)}!`))
})

test('an older copy that a page fetches only after a restart makes way for what was written', async (t) => {
  let copy = ''
  const site = await startTestSite(t, {
    '/': (_, response) => {
      response.setHeader('content-type', 'text/html')
      response.end(`<input><textarea></textarea><div contenteditable></div><script>
        const copy = '${copy}'
        for (const field of document.querySelectorAll('input, textarea, div')) {
          const kind = 'value' in field ? 'value' : 'textContent'
          const waiting = copy && setInterval(() => {
            if (field[kind] === '') return
            clearInterval(waiting)
            field[kind] = copy
            document.title += '.'
          }, 100)
        }</script>`)
    },
  })
  const profile = newProfile()
  const window = await TimedWindow.open(t, folder, { profile })
  const tab = await window.openTab(site.url('/'))
  const page = await window.page(site.url('/'))
  await window.focusPage()
  const written = 'Dear Ben, the story is here: http://story.test/'
  for (const field of ['input', 'textarea', 'div']) await page.type(field, `${written}${field}`)
  await window.untilStored(tab, `${written}div`)
  await window.killAll()

  copy = 'Dear Ben, the story'
  const again = await TimedWindow.open(t, folder, { profile })
  await again.untilLoaded(tab)
  await again.focusPage()
  const session = await (await again.page(site.url('/'))).createCDPSession()
  // To the page, Puppeteer's own way to look at it is a press of the person.
  const look = `[document.title, ...[...document.querySelectorAll('input, textarea, div')].map(
    (field) => field.value ?? field.textContent)]`
  await eventually(async () => {
    const { result } = await session.send('Runtime.evaluate', { expression: look, returnByValue: true })
    return result.value
  }, ['...', `${written}input`, `${written}textarea`, `${written}div`])
})

test('what a page has taken is not in its next note or message after a restart', async (t) => {
  const site = await startTestSite(t, {
    '/': `<textarea id="open"></textarea><button id="new">New note</button><p></p><div contenteditable></div><script>
      const [note, message] = document.querySelectorAll('p, div')
      document.querySelector('#new').onclick = () => {
        note.innerHTML = '<input><button id="save">Save</button>'
        // Once the server has it.
        document.querySelector('#save').onclick = () => setTimeout(() => { note.innerHTML = '' }, 1000)
      }
      message.onkeydown = (event) => {
        if (event.key !== 'Enter') return
        event.preventDefault()
        message.textContent = ''
      }</script>`,
  })
  const profile = newProfile()
  const window = await TimedWindow.open(t, folder, { profile })
  const tab = await window.openTab(site.url('/'))
  const page = await window.page(site.url('/'))
  await window.focusPage()
  await page.type('#open', 'still being written')
  await page.click('#new')
  await page.type('input', 'saved note')
  await page.type('div', 'sent message')
  await window.untilStored(tab, 'saved note')
  await window.untilStored(tab, 'sent message')
  await page.keyboard.press('Enter')
  await page.click('#save')
  const stored = () => window.run((id) => testLifecycle.storedState(id), tab)
  await eventually(async () => {
    await window.pass(1)
    return /saved note|sent message/.test(await stored())
  }, false)
  assert.match(await stored(), /still being written/)
  await window.killAll()

  const again = await TimedWindow.open(t, folder, { profile })
  const next = await again.page(site.url('/'))
  await eventually(
    () => next.$eval('#open', (field) => (field as HTMLTextAreaElement).value),
    'still being written',
  )
  await drawn(next)
  await next.click('#new')
  await next.type('input', '!')
  assert.deepEqual(
    await next.$$eval('input, div', ([note, message]) => [
      (note as HTMLInputElement).value,
      message?.textContent,
    ]),
    ['!', ''],
  )
})

/** Where the answer goes, or what a script does instead, and whether the person then still sees what they have sent. */
const sentForms: Readonly<
  Record<string, { readonly form?: string; readonly script?: string; readonly stays: boolean }>
> = {
  'answer in a new tab': { form: 'action="/answer" target="_blank"', stays: true },
  'no answer in a new tab': { form: 'action="/gone" target="_blank"', stays: true },
  'answer in a hidden frame': { form: 'action="/answer" target="hidden"', stays: true },
  'nothing to show': { form: 'action="/nothing"', stays: true },
  'not sent after all': { script: '', stays: true },
  'saved by script': { script: 'await fetch("/answer")', stays: true },
  'drawn anew': {
    script: `const texts = [...form.elements].map(({ value }) => value)
      form.innerHTML = form.innerHTML
      for (const [index, text] of texts.entries()) form.elements[index].value = text`,
    stays: true,
  },
  'shown in parts': { script: 'form.work.hidden = true', stays: true },
  'away until sending has failed': {
    script: `form.hidden = true
      setTimeout(() => { form.hidden = false }, 1500)`,
    stays: true,
  },
  'answered with the same page': { form: 'action="/back"', stays: false },
  emptied: {
    script: 'await fetch("/answer"); for (const field of form.elements) field.value = ""',
    stays: false,
  },
  reset: { script: 'await fetch("/answer"); form.reset()', stays: false },
  hidden: { script: 'await fetch("/answer"); form.parentElement.style.display = "none"', stays: false },
  removed: { script: 'await fetch("/answer"); form.remove()', stays: false },
}

test('a form that was sent is back after a restart if it still stood there, and only then', async (t) => {
  const pages = Object.values(sentForms).map(({ form = '', script }, index) => [
    `/${index}`,
    `<input id="other"><div><form method="post" ${form}><input name="work"><textarea name="opinion"></textarea>
      <input name="otp"><button>Send</button></form></div><iframe name="hidden" hidden></iframe><script>
      const [form] = document.forms
      ${script === undefined ? '' : `form.onsubmit = async (event) => { event.preventDefault(); ${script} }`}
      </script>`,
  ])
  const site = await startTestSite(t, {
    ...Object.fromEntries(pages),
    '/answer': 'thank you',
    '/gone': ({ socket }) => void socket.destroy(),
    '/nothing': (_, response) => void response.writeHead(204).end(),
    '/back': ({ headers }, response) => void response.writeHead(303, { location: headers.referer }).end(),
  })
  const profile = newProfile()
  const window = await TimedWindow.open(t, folder, { profile })
  const tabs: string[] = []
  for (const [index, { form, stays }] of Object.values(sentForms).entries()) {
    const url = site.url(`/${index}`)
    const tab = await window.openTab(url)
    tabs.push(tab)
    const page = await window.page(url)
    await window.focusPage()
    await drawn(page)
    await page.type('[name=work]', 'Block 3')
    await page.type('[name=opinion]', 'as planned')
    await page.type('[name=otp]', '123456')
    await window.untilStored(tab, 'as planned')
    await page.click('button')
    if (form?.includes('_blank')) {
      const isBeside = (id: string) =>
        testTabs.until(() => {
          const { id: inFront, state } = testTabs.tabInFront()
          return inFront !== id && !state.isLoading
        })
      await window.run(isBeside, tab)
      await window.showTab(tab)
    }
    const isSeen = () =>
      page.$$eval('[name=work]', (all) =>
        all.some((field) => field.checkVisibility() && 'value' in field && field.value !== ''),
      )
    if (!stays) await eventually(isSeen, false)
    await window.focusPage()
    await page.type('#other', 'later')
    const stored = async () => {
      await window.pass(1)
      const state = await window.run((id) => testLifecycle.storedState(id), tab)
      const shown = JSON.stringify((JSON.parse(state) as { documents: unknown }).documents)
      return ['later', 'Block 3', 'as planned', '123456'].map((text) => shown.includes(text))
    }
    await eventually(stored, [true, stays, stays, false])
  }
  await window.killAll()

  const again = await TimedWindow.open(t, folder, { profile })
  for (const [index, { stays }] of Object.values(sentForms).entries()) {
    await again.showTab(tabs[index] ?? '')
    const page = await again.page(site.url(`/${index}`))
    const fields = () => page.$$eval('input, textarea', (all) => all.map(({ value }) => value))
    await eventually(fields, ['later', ...(stays ? ['Block 3', 'as planned'] : ['', '']), ''])
  }
})

test('what was picked for a form in another window or frame is back after a restart, but no password', async (t) => {
  const picker = (form: string) =>
    `<input type="password"><button onclick="${form}.pick('Ada', 'Harbour' + document.querySelector('input').value)">Ada</button>`
  const formWith = (rest: string) => `<input id="who"><input id="unit"><script>
    function pick(name, unit) { who.value = name; document.querySelector('#unit').value = unit }</script>${rest}`
  const site = await startTestSite(t, {
    '/window': formWith('<iframe src="/menu"></iframe>'),
    '/menu': `<button onclick="open('/opened', '', 'width=500,height=500')">Pick</button>`,
    '/opened': picker('opener.parent').replace(')">', '); window.close()">'),
    '/around': formWith('<iframe src="/inside"></iframe>'),
    '/inside': picker('parent'),
    '/frames': '<iframe src="/form" name="form"></iframe><iframe src="/beside"></iframe>',
    '/form': formWith(''),
    '/beside': picker('parent.form'),
    '/sign-in': formWith('<input id="note"><iframe src="/password"></iframe>'),
    '/password': picker('parent'),
  })
  const cases = [
    { path: '/window', pickedIn: '/opened' },
    { path: '/around', pickedIn: '/inside' },
    { path: '/frames', formIn: '/form', pickedIn: '/beside' },
  ]
  const fieldsOf = async (page: Page, path: string) => {
    const frame = await page.waitForFrame(site.url(path))
    return frame.$$eval('#who, #unit', (fields) => fields.map((field) => (field as HTMLInputElement).value))
  }
  const press = async (page: Page, path: string) => {
    await drawn(page)
    await (await page.waitForFrame(site.url(path))).click('button')
  }
  const profile = newProfile()
  const window = await TimedWindow.open(t, folder, { profile })
  const tabs: string[] = []
  for (const { path, formIn = path, pickedIn } of cases) {
    const tab = await window.openTab(site.url(path))
    tabs.push(tab)
    const page = await window.page(site.url(path))
    if (path === '/window') await press(page, '/menu')
    await press(path === '/window' ? await window.page(site.url(pickedIn)) : page, pickedIn)
    await eventually(() => fieldsOf(page, formIn), ['Ada', 'Harbour'])
    await window.run((id) => testTabs.until(() => testTabs.tabInFront().id === id), tab)
    await window.untilStored(tab, 'Harbour')
  }
  const signIn = await window.openTab(site.url('/sign-in'))
  const page = await window.page(site.url('/sign-in'))
  await window.focusPage()
  await (await page.waitForFrame(site.url('/password'))).type('input', 'secret')
  await press(page, '/password')
  await eventually(() => fieldsOf(page, '/sign-in'), ['Ada', 'Harboursecret'])
  await page.type('#note', 'call back')
  await window.untilStored(signIn, 'call back')
  const stored = await window.run((id) => testLifecycle.storedState(id), signIn)
  assert.doesNotMatch(stored, /secret/)
  await window.killAll()

  const again = await TimedWindow.open(t, folder, { profile })
  for (const [index, { path, formIn = path }] of cases.entries()) {
    await again.showTab(tabs[index] ?? '')
    const page = await again.page(site.url(path))
    await eventually(() => fieldsOf(page, formIn), ['Ada', 'Harbour'])
  }
})

test('what was picked from a list for a text is back after a restart with all that the page sends for it, but no code of a card', async (t) => {
  const list = `<ul id="list"></ul><script>
    const [box] = document.querySelectorAll('#box')
    const pick = (name) => setTimeout(() => {
      box.value = name
      document.querySelector('#key').value = 'no. ' + name.length
      document.querySelector('#token').value = 'used'
      list.textContent = ''
    }, 100)
    box.oninput = () => { document.querySelector('#key').value = ''; list.innerHTML = '<li>Berlin' }
    box.onblur = () => setTimeout(() => { if (list.textContent) document.querySelector('#key').value = '' })
    box.onkeydown = (event) => { if (event.key === 'Enter') { event.preventDefault(); pick('Berlin') } }
    list.onmousedown = (event) => { event.preventDefault(); pick('Berlin') }
    </script>`
  const keys = ['type="hidden"', 'style="display: none"', 'readonly']
  let loads = 0
  const pageWith =
    (key: string) =>
    (_: IncomingMessage, response: ServerResponse): void => {
      const token = `<input type="hidden" id="token" value="load ${loads++}">`
      response
        .writeHead(200, { 'content-type': 'text/html' })
        .end(
          `<form><input id="key" name="key" ${key}><input id="box" name="city">${token}<input name="cvc"></form>${list}`,
        )
    }
  const site = await startTestSite(t, Object.fromEntries(keys.map((key, at) => [`/${at}`, pageWith(key)])))
  const valuesOf = (page: Page) =>
    page.$$eval('#box, #key', (fields) => fields.map((field) => (field as HTMLInputElement).value))
  const profile = newProfile()
  const window = await TimedWindow.open(t, folder, { profile })
  const tabs: string[] = []
  for (const at of keys.keys()) {
    const url = site.url(`/${at}`)
    const tab = await window.openTab(url)
    tabs.push(tab)
    const page = await window.page(url)
    await window.focusPage()
    await drawn(page)
    await page.type('[name=cvc]', '987')
    await page.type('#box', 'ber')
    if (at === 0) await page.click('li')
    else {
      await page.keyboard.press('ArrowDown')
      // The page sets the fields when the wait for the key before would be over.
      await pause(450)
      await page.keyboard.press('Enter', { delay: 90 })
    }
    await eventually(() => valuesOf(page), ['no. 6', 'Berlin'])
    await window.untilStored(tab, 'no. 6')
    assert.doesNotMatch(await window.run((id) => testLifecycle.storedState(id), tab), /987/)
  }
  await window.killAll()

  const again = await TimedWindow.open(t, folder, { profile })
  for (const [at, tab] of tabs.entries()) {
    await again.showTab(tab)
    const page = await again.page(site.url(`/${at}`))
    await eventually(() => valuesOf(page), ['no. 6', 'Berlin'])
    assert.match(await page.$eval('#token', (field) => (field as HTMLInputElement).value), /load/)
  }
})

test('a form whose answer may not be kept says after each restart that it was sent, and is still there to look at', async (t) => {
  const asked: string[] = []
  const site = await startTestSite(t, {
    '/': ({ method }, response) => {
      asked.push(`${method}`)
      response
        .writeHead(200, { 'content-type': 'text/html', 'cache-control': 'private, No-Store' })
        .end(
          method === 'POST'
            ? '<title>Thanks</title>Receipt 985'
            : '<form method="post"><input><button>Send</button></form>',
        )
    },
  })
  const profile = newProfile()
  const first = await TimedWindow.open(t, folder, { profile })
  const tab = await first.openTab(site.url('/'))
  await first.type(site.url('/'), 'Ada')
  await first.untilStored(tab, 'Ada')
  await (await first.page(site.url('/'))).click('button')
  await first.untilStored(tab, '"isAnswer":true')
  await first.browser.close()
  assert.deepEqual(filesNaming(profile, ['Receipt 985']), [])
  const openAnswered = async () => {
    const browser = await openTestBrowser(t, { profile })
    await browser.window.waitForSelector('[role="alert"] h1::-p-text(You Have Already Sent This Form)')
    return browser
  }
  await (await openAnswered()).close()
  const again = await openAnswered()
  await again.window.locator('[data-testid="browser-load-error-remedy"]').click()
  const form = await (await again.chromium.waitForTarget((each) => each.url() === site.url('/'))).asPage()
  await eventually(() => form.$eval('input', ({ value }) => value), 'Ada')
  assert.deepEqual(asked, ['GET', 'POST', 'GET', 'GET'])
})

test('a form that got no answer does not look sent once its tab has slept, nor after a restart', async (t) => {
  const asked: string[] = []
  const answer = ({ method, url, socket }: IncomingMessage, response: ServerResponse) => {
    asked.push(`${method} ${url}`)
    if (method === 'POST') return void socket.destroy()
    response
      .writeHead(200, { 'content-type': 'text/html' })
      .end(`<form method="post" action="/list" target="${url === '/beside' ? '_blank' : ''}">
        <input name="task"><button>Create</button></form>`)
  }
  const site = await startTestSite(t, { '/new': answer, '/list': answer, '/beside': answer })
  const profile = newProfile()
  const window = await TimedWindow.open(t, folder, { profile })
  const ends = {
    // Its answer would have taken its place: the same address gives the form.
    '/list': undefined,
    '/beside': 'sleep',
    '/new': 'sleep',
  }
  for (const [path, endedBy] of Object.entries(ends)) {
    const tab = await window.openTab(site.url(path))
    await window.type(site.url(path), 'Call Ms Lund')
    await window.untilStored(tab, 'Call Ms Lund')
    await (await window.page(site.url(path))).click('button')
    await window.run(() => testTabs.until(() => testTabs.tabInFront().state.error))
    // At once: no time passes here, and the power may go any moment.
    const stored = () => window.run((id) => testLifecycle.storedState(id), tab)
    if (path === '/new')
      await eventually(async () => (await stored()).includes('"documents":[],"left":[{'), true)
    const end = await window.run(async () => {
      const sent = testTabs.tabInFront()
      await sent.navigation.catchingUp
      sent.putToSleep()
      return (sent.state.error as PageLoadFailure | undefined)?.endedBy
    })
    assert.equal(end, endedBy, path)
  }
  await window.killAll()

  asked.length = 0
  const openUnsent = async () => {
    const browser = await openTestBrowser(t, { profile })
    await browser.window.waitForSelector('[role="alert"] h1::-p-text(The Form May Not Have Been Sent)')
    return browser
  }
  // Nobody has done anything about it.
  await (await openUnsent()).close()
  const again = await openUnsent()
  assert.deepEqual(asked, [])
  await again.window.locator('[data-testid="browser-load-error-remedy"]').click()
  const form = await (await again.chromium.waitForTarget((each) => each.url() === site.url('/new'))).asPage()
  await eventually(() => form.$eval('input', ({ value }) => value), 'Call Ms Lund')
  assert.deepEqual(asked, ['GET /new'])
})

const longForm = `<title>long</title><input name="tick" type="checkbox"><input name="off" type="checkbox" checked>
  <input name="one" type="radio" value="1" checked><input name="one" type="radio" value="2">
  <select><option>a</option><option>b</option></select><select multiple><option>c<option>d<option>e</select>
  <input type="number" value="1"><button>more</button><textarea id="mail"></textarea>
  <input type="date"><input id="day" readonly><input class="span" autocomplete="off"><input class="span" autocomplete="off"><div contenteditable>note</div><p contenteditable>has a <b>form</b></p>
  <script>
    onbeforeunload = (event) => event.preventDefault()
    // As a stepper does, and an editor that stands in a field's place.
    document.querySelector('button').onclick = () => setTimeout(() => {
      const count = ++document.querySelector('[type=number]').value
      mail.hidden = true
      mail.value = '<b>' + count + '</b>'
    })
    // As a calendar does, which takes a day only while it is open.
    day.onmousedown = () => { day.readOnly = false }
    day.oninput = () => { if (day.readOnly) day.value = '' }
    day.onblur = () => {
      day.dataset.taken = day.value
      day.readOnly = true
    }
    // And one for two days, which takes each between coming to it and leaving it.
    let entered
    for (const each of document.querySelectorAll('.span')) {
      each.onfocus = () => { entered ??= each }
      each.onblur = () => {
        if (entered === each) each.dataset.taken = each.value
        entered = undefined
      }
    }
  </script>`

/** Everything that a person can change in it. */
function whatIsChosen(page: Page): Promise<unknown> {
  return page.evaluate(() => ({
    ticks: [...document.querySelectorAll<HTMLInputElement>('[name]')].map(({ checked }) => checked),
    options: [...document.querySelectorAll('option')].map(({ selected }) => selected),
    date: document.querySelector<HTMLInputElement>('[type=date]')?.value,
    count: document.querySelector<HTMLInputElement>('[type=number]')?.value,
    mail: document.querySelector('textarea')?.value,
    days: [...document.querySelectorAll<HTMLInputElement>('#day, .span')].map(({ dataset }) => dataset.taken),
    notes: [...document.querySelectorAll('[contenteditable]')].map((note) => note.innerHTML),
  }))
}

test('after the end of all processes everything is where it was, and of what was private there is no trace', async (t) => {
  const frameSite = await startTestSite(t, { '/': '<input>' })
  const frameUrl = frameSite.url('/').replace('127.0.0.1', 'localhost')
  const frameOf = (page: Page) => page.waitForFrame((frame) => frame.url() === frameUrl)
  const site = await startTestSite(t, {
    '/read': form,
    '/later': 'later',
    '/write': `<iframe src="${frameUrl}"></iframe>${form}`,
    '/choose': longForm,
    '/moved': form,
    '/closed': 'closed',
    '/front': 'front',
  })
  const secretSite = await startTestSite(t, { '/': form })
  const profile = newProfile()
  const window = await TimedWindow.open(t, folder, { profile })

  const read = await window.openTab(site.url('/read'))
  await window.type(site.url('/read'), 'filled in again')
  await window.load(site.url('/later'))
  await window.run(() => testTabs.tabInFront().navigation.go(-1))
  await window.untilLoaded(read)
  const readPage = await window.page(site.url('/read'))
  await eventually(() => whatIsThere(readPage), [0, 'filled in again'])
  await readPage.evaluate(() => scrollTo(0, 1200))
  const moved = await window.openTab(site.url('/moved'))
  await (await window.page(site.url('/moved'))).evaluate(() => scrollTo(0, 700))
  const closed = await window.openTab(site.url('/closed'))
  const second = await window.run(async () => {
    const opened = await testTabs.openWindow({ name: 'Second', focus: false })
    return opened.outcome === 'success' ? opened.value : ''
  })
  await window.openTab(site.url('/front'), second)
  await window.run((id, windowId) => testTabs.moveTabs([id], { windowId, index: 0 }), moved, second)
  await window.run((id) => testTabs.closeTab(id), closed)
  const secret = await window.openTab(secretSite.url('/'), await window.windowId('private'))
  await window.type(secretSite.url('/'), 'a well-kept secret')
  const secretPage = await window.page(secretSite.url('/'))
  await secretPage.evaluate(() => navigator.mediaDevices.enumerateDevices())
  await secretPage.evaluate(() => sessionStorage.setItem('note', 'a well-kept secret'))
  await window.untilStored(secret, 'a well-kept secret')
  const choose = await window.openTab(site.url('/choose'), second)
  await window.focusPage()
  const choosing = await window.page(site.url('/choose'))
  for (const field of ['[name=tick]', '[name=off]', '[value="2"]']) await choosing.click(field)
  await choosing.focus('select')
  await choosing.keyboard.press('b')
  await choosing.focus('select[multiple]')
  for (const key of ['ArrowDown', 'ArrowDown'] as const) await choosing.keyboard.press(key)
  await choosing.type('[type=date]', '03042025')
  await choosing.click('#day')
  await choosing.keyboard.type('4 March')
  for (const day of ['5 March', '7 March']) {
    await choosing.keyboard.press('Tab')
    await choosing.keyboard.type(day)
  }
  for (let count = 1; count < 3; count++) await choosing.click('button')
  await choosing.click('div')
  await choosing.keyboard.press('End')
  await choosing.keyboard.type('two')
  await choosing.keyboard.press('Enter')
  await choosing.keyboard.type('lines')
  const chosen = await whatIsChosen(choosing)
  await window.untilStored(choose, 'lines')
  const write = await window.openTab(site.url('/write'), second)
  await window.type(site.url('/write'), 'half a sen')
  await (await frameOf(await window.page(site.url('/write')))).type('input', 'in a frame')
  await window.pass(3)
  await window.untilStored(write, 'half a sen')
  await window.untilStored(write, 'in a frame')
  await window.untilStored(read, '1200')
  await window.untilStored(moved, '700')
  const part = site.url('/write?part=2')
  await (await window.page(site.url('/write'))).evaluate((url) => history.replaceState(null, '', url), part)
  await window.until(part)
  await window.run((id) => testTabs.findTab(id)?.navigation.stored.written(), write)
  const before = await window.ordinaryTabs()
  await window.killAll()
  assert.notDeepEqual(filesWith(profile, ['half a sen']), [])
  assert.deepEqual(filesWith(profile, [`:${secretSite.port}`, 'a well-kept secret']), [])

  const again = await TimedWindow.open(t, folder, { profile })
  await again.untilLoaded(write)
  await eventually(() => again.ordinaryTabs(), before)
  const written = await again.page(part)
  await eventually(() => whatIsThere(written), [0, 'half a sen'])
  const frame = await frameOf(written)
  await eventually(() => frame.$eval('input', (input) => input.value), 'in a frame')
  // The next start is to bring it too, though nobody has touched it since.
  await again.untilStored(write, '321', () => written.evaluate(() => scrollTo(0, 321)))
  await again.untilStored(write, 'in a frame')
  for (const [tabId, path, place, text] of [
    [read, '/read', 1200, 'filled in again'],
    [moved, '/moved', 700, ''],
  ] as const) {
    await again.showTab(tabId)
    const page = await again.page(site.url(path))
    await eventually(() => whatIsThere(page), [place, text])
  }
  await again.showTab(choose)
  await again.focusPage()
  const chosenPage = await again.page(site.url('/choose'))
  await eventually(() => whatIsChosen(chosenPage), chosen)
  await eventually(() => again.run((id) => testTabs.holdsChanges(id), choose), true)
})

test('a tab keeps a picture of its page, also of an earlier run, for as long as the page has nothing to see', async (t) => {
  let isAnswered = Promise.resolve()
  const site = await startTestSite(t, {
    '/': async (_, response) => {
      await isAnswered
      response.writeHead(200, { 'content-type': 'text/html' }).end('<body style="background:#0080ff">words')
    },
    '/front': 'front',
  })
  const profile = newProfile()
  const window = await TimedWindow.open(t, folder, { profile })
  const tab = await window.openTab(site.url('/'))
  await window.run((id) => testTabs.until(() => testTabs.findTab(id)?.state.isPainted), tab)
  const front = await window.openTab(site.url('/front'))
  await eventually(async () => {
    // On a busy machine a picture can come too late. Then the next one counts.
    await window.showTab(tab)
    await window.showTab(front)
    await window.pass(30)
    await window.untilPhases({ [tab]: 'frozen' })
    return window.run((id) => testLifecycle.colorOfPicture(id), tab)
  }, '0,128,255')

  await window.pass(870)
  await window.untilPhases({ [tab]: 'sleeping' })
  const answer = Promise.withResolvers<void>()
  isAnswered = answer.promise
  await window.run((id) => testTabs.activateTab(id), tab)
  const isPainted = () => window.run((id) => testTabs.findTab(id)?.state.isPainted, tab)
  await eventually(isPainted, false)
  answer.resolve()
  await eventually(isPainted, true)
  await window.showTab(front)
  await window.browser.close()

  const again = await TimedWindow.open(t, folder, { profile })
  await eventually(() => again.run((id) => testLifecycle.colorOfPicture(id), tab), '0,128,255')
})

test('what was read on a phone is read on after a restart, whatever stands above it by then', async (t) => {
  let advertisementHeight = 300
  const site = await startTestSite(t, {
    '/': (_, response) =>
      response.writeHead(200, { 'content-type': 'text/html' }).end(`<!doctype html>
        <meta name="viewport" content="width=device-width, initial-scale=1">
        <div style="width: 1200px; height: ${advertisementHeight}px"></div>
        ${Array.from({ length: 60 }, (_, index) => `<p style="height: 60px">line ${index}</p>`).join('')}`),
  })
  const options = { profile: newProfile(), size: { width: 430, height: 930 } }
  const window = await TimedWindow.open(t, folder, options)
  const tab = await window.openTab(site.url('/'))
  const page = await window.page(site.url('/'))
  const seen = (shown: Page) =>
    shown.evaluate(() => {
      const { offsetTop, height } = visualViewport as VisualViewport
      return (
        [...document.querySelectorAll('p')]
          .filter((line) => {
            const { top, bottom } = line.getBoundingClientRect()
            return top >= offsetTop && bottom <= offsetTop + height
          })
          .map(({ textContent }) => textContent)
          // How many there are depends on the bar below, which gives way to whoever scrolls.
          .slice(0, 6)
      )
    })
  await eventually(() => page.evaluate(() => innerHeight > 600), true)
  // With a finger, which first moves what is seen within the wide page.
  const client = await page.createCDPSession()
  await client.send('Input.synthesizeScrollGesture', { x: 200, y: 600, yDistance: -900, speed: 4000 })
  const read = await seen(page)
  assert.ok(!read.includes('line 0') && read.length > 5, read.join())
  await window.untilStored(tab, 'line ')
  await window.browser.close()

  advertisementHeight = 1500
  const again = await TimedWindow.open(t, folder, options)
  await again.untilLoaded(tab)
  await eventually(async () => seen(await again.page(site.url('/'))), read)

  const fingers = await again.browser.window.createCDPSession()
  const at = (distance: number) => [
    { x: 215 - distance, y: 400, id: 0 },
    { x: 215 + distance, y: 400, id: 1 },
  ]
  await fingers.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: at(200) })
  for (let distance = 180; distance >= 20; distance -= 20)
    await fingers.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: at(distance) })
  await fingers.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  const isSeenWhole = async () =>
    (await again.page(site.url('/'))).evaluate(() => Math.round(visualViewport?.width ?? 0) === innerWidth)
  await eventually(isSeenWhole, true)
})
