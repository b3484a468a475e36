import assert from 'node:assert/strict'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { text } from 'node:stream/consumers'
import { after, test } from 'node:test'
import type { Page } from 'puppeteer-core'
import { AgentPerson, storeModel } from './agent_person.ts'
import { startAiServer, testKey } from './ai_server.ts'
import { eventually } from './eventually.ts'
import { pdfFile } from './pdf_file.ts'
import { pressKey } from './person_keys.ts'
import { drawn, newProfile, openTestBrowser } from './test_browser.ts'
import type { TestEnd } from './test_end.ts'
import { startTestSite } from './test_site.ts'
import { translateBy } from './translating_model.ts'

const server = await startAiServer({ after })
const profile = newProfile()
const model = {
  provider: { protocol: 'openAiCompatible', baseUrl: server.url, apiKey: testKey },
  model: 'small-model',
} as const
await storeModel(profile, model)
const browser = await openTestBrowser({ after }, { profile })
const person = new AgentPerson(browser)
const translate = ['browser-page-menu-button', 'browser-page-translate-action']

const dictionary: Readonly<Record<string, string>> = {
  Der: 'The',
  Absatz: 'paragraph',
  mit: 'with',
  einem: 'a',
  Verweis: 'link',
  für: 'for',
  alle: 'everybody',
  Gezeichnet: 'Drawn',
  mal: 'times',
  Senden: 'Send',
}
const inEnglish = (text: string) => text.replace(/\p{L}{2,}/gu, (word) => dictionary[word] ?? word)

const reads = (page: Page, selector: string, text: string) =>
  page.waitForFunction(
    (place, wanted) => document.querySelector(place)?.textContent === wanted,
    { polling: 20 },
    selector,
    text,
  )

/** Draws all of itself anew again and again, and trusts nobody's scripts and styles but its own. */
const livePage = `<!doctype html><html lang="de"><title>Seite</title>
  <meta http-equiv="content-security-policy" content="script-src 'nonce-own'; style-src 'none'; require-trusted-types-for 'script'">
  <form action="/sent"><input name="name"><button>Senden</button></form>
  <p><a id="link" href="#here">Der Verweis</a></p><p id="said">Der Absatz sagt Code</p><p id="count"></p><p id="typed"></p><div id="list"></div><script nonce="own">
    const paragraph = (number) => {
      const [p, a] = ['p', 'a'].map((name) => document.createElement(name))
      a.href = '#' + number
      a.textContent = 'einem Verweis'
      p.append('Der Absatz ' + number + ' mit ', a, ' für alle ' + 'x'.repeat(number % 50) + '.')
      p.style.height = '60px'
      return p
    }
    document.querySelector('input').oninput = ({ target }) => { typed.textContent = 'Der Absatz für ' + target.value }
    link.onclick = () => { document.title = 'pressed' }
    let drawn = 0
    const draw = () => {
      list.replaceChildren(...Array.from({ length: 300 }, (_, index) => paragraph(index)))
      count.textContent = 'Gezeichnet ' + ++drawn + ' mal'
    }
    draw()
    setInterval(draw, 200)
  </script>`

test('a page reads in the person’s language, first where they are, stays alive, and comes back', async (t) => {
  const site = await startTestSite(t, { '/': livePage, '/sent': 'thanks' })
  const wishes = translateBy(server, (text) =>
    text.endsWith('Code') ? '<img src="x" onerror="document.title = 1"> &amp; <b>bold</b>' : inEnglish(text),
  )
  const page = await person.openPage(site.url('/'))
  await page.type('input', 'half fil')
  await person.press(...translate)
  await reads(page, '#list p', 'The paragraph 0 with a link for everybody .')
  await reads(page, '#said', '<img src="x" onerror="document.title = 1"> &amp; <b>bold</b>')
  await reads(page, 'button', 'Send')
  await reads(page, '#link', 'The link')
  await page.click('#link')
  await eventually(() => page.title(), 'pressed')
  await page.type('input', 'led')
  const seen = () => wishes.flatMap(({ texts }) => texts).join('\n')
  assert.doesNotMatch(seen(), /half/)
  await reads(page, '#list p:nth-child(101)', 'The paragraph 100 with a link for everybody .')
  const isWhole = '[data-testid="page-translation-sign"][data-phase="whole"]'
  await person.window.waitForSelector(isWhole)

  await person.press('page-translation-original')
  await reads(page, '#list p', 'Der Absatz 0 mit einem Verweis für alle .')
  const texts = await page.$$eval('p, button', (parts) => parts.map(({ textContent }) => textContent))
  assert.deepEqual(texts.join(' ').match(/paragraph|everybody|bold|Send\b/g), null)
  const { length: before } = wishes
  await person.press(...translate)
  await reads(page, '#list p:nth-child(101)', 'The paragraph 100 with a link for everybody .')
  await reads(page, 'button', 'Send')
  // It is all there, and so is said to be.
  await person.window.waitForSelector(isWhole)
  // Of those that were still on their way some may be asked.
  const asked = wishes.slice(before).flatMap(({ texts }) => texts)
  assert.doesNotMatch(asked.join('\n'), /Absatz (0|100) |Senden/)
  await eventually(() => page.$eval('input', ({ value }) => value), 'half filled')
  await page.evaluate(() => scrollTo(0, 0))
  await page.click('button')
  await page.waitForFunction("location.search === '?name=half+filled'")
  await eventually(() => page.evaluate('document.body.textContent'), 'thanks')
})

test('fields, buttons and lists speak the person’s language too, while their page and its server get their own words', async (t) => {
  const site = await startTestSite(t, {
    '/': `<!doctype html><html lang="de"><title>Formular</title><form action="/sent">
      <input name="field" placeholder="Der Absatz"><textarea name="text" placeholder="Der Verweis">Eigenes</textarea>
      <select name="chosen"><optgroup label="Der Verweis"><option>für alle</option></optgroup><option id="later">Der Absatz</option></select>
      <input id="turn" type="button" value="Senden" onclick="value = value === 'Senden' ? 'Gezeichnet' : '?'">
      <button type="button" title="Senden"><svg width="9" height="9"></svg></button>
      <input type="submit" name="go" value="Senden">
      </form><script>turn.ondblclick = () => { later.textContent = 'einem Verweis' }</script>`,
    '/sent': 'thanks',
  })
  translateBy(server, inEnglish)
  const page = await person.openPage(site.url('/'))
  const labels = () =>
    page.$$eval('form *', (parts) =>
      parts.flatMap((part) => {
        const { type, placeholder, label, title, value } = part as HTMLInputElement & HTMLOptionElement
        const said = placeholder || label || title || (/button|submit/.test(type) && value)
        return said || []
      }),
    )
  const original = await labels()
  await person.press(...translate)
  const shown = [
    'The paragraph',
    'The link',
    'The link',
    'for everybody',
    'The paragraph',
    'Send',
    'Send',
    'Send',
  ]
  await eventually(labels, shown)
  await person.window.waitForSelector('[data-testid="page-translation-sign"][data-phase="whole"]')
  await person.press('page-translation-original')
  await eventually(labels, original)
  assert.equal(await page.$('option[label]'), null)
  await person.press(...translate)
  await eventually(labels, shown)

  await drawn(page)
  await page.click('#turn')
  await eventually(() => page.$eval('#turn', (button) => (button as HTMLInputElement).value), 'Drawn')
  await page.$eval('#turn', (button) => void button.dispatchEvent(new MouseEvent('dblclick')))
  await eventually(() => page.$eval('#later', (option) => (option as HTMLOptionElement).label), 'a link')
  await page.type('input', 'Kiel')
  await page.click('[type=submit]')
  await page.waitForFunction(() => location.pathname === '/sent')
  assert.deepEqual(Object.fromEntries(new URL(page.url()).searchParams), {
    field: 'Kiel',
    text: 'Eigenes',
    chosen: 'für alle',
    go: 'Senden',
  })
})

/** 40 paragraphs, of which the first few are near. It tells what it says when it is printed. */
const longPage = async (test: TestEnd) => {
  const printed: string[] = []
  const lines = Array.from(
    { length: 40 },
    (_, index) => `<p style="height: 400px">Absatz für alle ${'x'.repeat(index)}.</p>`,
  )
  const site = await startTestSite(test, {
    '/': `<html lang="de"><title>Seite</title>${lines.join('')}<p id="more" hidden>einem Verweis mal</p>
      <script>onbeforeprint = () => navigator.sendBeacon('/printed', document.body.innerText)</script>`,
    '/printed': async (request, response) => {
      printed.push(await text(request))
      response.end()
    },
  })
  const page = await person.openPage(site.url('/'))
  await drawn(page)
  return { page, printed }
}
const isFar = (text: string) => text.length > 'Absatz für alle .'.length + 15
const phase = () =>
  person.window.$eval('[data-testid="page-translation-sign"]', (sign) => (sign as HTMLElement).dataset.phase)

test('frames in sight are translated with their page, also the next one there; what nobody sees is not asked for', async (t) => {
  const site = await startTestSite(t, {
    '/': `<!doctype html><html lang="en"><title>Mail</title><p>The letters that you have are here.</p>
      <iframe id="letter" src="/letter"></iframe><iframe id="other"></iframe><iframe src="/tracker" style="display: none"></iframe>
      <script>other.src = location.href.replace('127.0.0.1', 'localhost') + 'elsewhere'</script>`,
    '/letter': '<html lang="de"><p>Der Absatz für alle</p>',
    '/next': '<html lang="de"><p>Der Verweis für alle</p>',
    '/elsewhere': '<html lang="de"><p>Der Absatz mit einem Verweis</p>',
    '/tracker': '<html lang="de"><p>Der Verweis ist für den Code</p>',
  })
  const wishes = translateBy(server, inEnglish)
  const page = await person.openPage(site.url('/'))
  const says = (path: string, text: string) =>
    eventually(() => {
      const frame = page.frames().find((each) => each.url().endsWith(path))
      return frame?.$eval('p', ({ textContent }) => textContent).catch(() => undefined)
    }, text)
  await says('/elsewhere', 'Der Absatz mit einem Verweis')
  await person.press(...translate)
  await says('/letter', 'The paragraph for everybody')
  await says('/elsewhere', 'The paragraph with a link')
  await person.window.waitForSelector('[data-testid="page-translation-sign"][data-phase="whole"]')
  await page.$eval('#letter', (frame) => {
    ;(frame as HTMLIFrameElement).src = '/next'
  })
  await says('/next', 'The link for everybody')
  await person.press('browser-page-menu-button', 'browser-page-translate-action')
  await says('/next', 'Der Verweis für alle')
  await says('/elsewhere', 'Der Absatz mit einem Verweis')
  assert.doesNotMatch(wishes.flatMap(({ texts }) => texts).join(), /Code/)
})

test('that a PDF in the page stays as it is, is said, whatever else is translated there', async (t) => {
  const file = pdfFile([{ lines: ['Der Absatz'] }])
  const site = await startTestSite(t, {
    '/': '<!doctype html><html lang="de"><title>Brief</title><p>Der Absatz für alle</p><iframe src="/paper"></iframe>',
    '/only': '<!doctype html><title></title><embed src="/paper" width="500" height="400">',
    '/paper': (_, response) => response.writeHead(200, { 'content-type': 'application/pdf' }).end(file),
  })
  translateBy(server, inEnglish)
  for (const path of ['/', '/only']) {
    const page = await person.openPage(site.url(path))
    await page.waitForFrame((each) => each.url().startsWith('chrome-extension:'))
    await person.press(...translate)
    const notice = '[data-testid="page-translation-pdf"] ::-p-text(The PDF in this page can’t be translated)'
    await person.window.waitForSelector(notice)
    await person.window.waitForSelector(notice, { hidden: true })
    if (path === '/') await reads(page, 'p', 'The paragraph for everybody')
  }
})

test('a page is printed when all of it is in the person’s language, also what nobody has scrolled to', async (t) => {
  const rest = Promise.withResolvers<void>()
  const wishes = translateBy(server, async (text) => {
    if (isFar(text)) await rest.promise
    return inEnglish(text)
  })
  const { page, printed } = await longPage(t)
  await person.press(...translate)
  await eventually(phase, 'inSight')
  await reads(page, 'p', 'paragraph for everybody .')
  assert.ok(!wishes[0]?.texts.some(isFar))
  await pressKey(page, 'Control+f')
  const field = await person.window.waitForSelector('[data-testid="browser-page-find-input"]')
  await field?.type(`everybody ${'x'.repeat(39)}`)
  const found = () =>
    person.window.$eval(
      '[data-testid="browser-page-find-surface"] [role="status"]',
      (each) => each.textContent,
    )
  await eventually(found, 'Not Found')
  const place = await page.evaluate('scrollY')
  await pressKey(person.window, 'Control+p')
  await person.window.waitForSelector('[data-testid="page-translation-print"]')
  assert.deepEqual(printed, [])
  rest.resolve()
  await eventually(() => printed.length, 1)
  await eventually(found, '1/1')
  assert.equal(await page.evaluate('scrollY'), place)
  assert.doesNotMatch(`${printed}`, /Absatz|alle/)
  assert.equal(await phase(), 'whole')

  const later = await longPage(t)
  await person.press(...translate)
  await eventually(phase, 'whole')
  // Nothing tells us that the page has unfolded something far below.
  await later.page.$eval('#more', (more) => more.toggleAttribute('hidden'))
  await pressKey(later.page, 'Control+p')
  await eventually(() => later.printed.length, 1)
  assert.match(`${later.printed}`, /a link times$/)
})

test('who doesn’t want to wait for the rest prints what there is, also when nothing more comes', async (t) => {
  const answer = Promise.withResolvers<void>()
  translateBy(server, inEnglish)
  const { model } = server.state
  server.state.model = async (body) => {
    const reply = (await model?.(body)) ?? {}
    if (!reply.text?.join('').includes('x'.repeat(20))) return reply
    await answer.promise
    return { text: [], breaksOff: true }
  }
  const { page, printed } = await longPage(t)
  await person.press(...translate)
  await eventually(phase, 'inSight')
  await pressKey(page, 'Control+p')
  await person.press('page-translation-print-now')
  await eventually(() => printed.length, 1)
  assert.match(`${printed}`, /^paragraph for everybody .*\bAbsatz für alle x+\.$/s)

  const other = await longPage(t)
  await person.press(...translate)
  await eventually(phase, 'inSight')
  await pressKey(other.page, 'Control+p')
  await person.window.waitForSelector('[data-testid="page-translation-print"]')
  answer.resolve()
  await eventually(phase, 'paused')
  assert.deepEqual(other.printed, [])
  translateBy(server, inEnglish)
  await person.press('page-translation-retry')
  await eventually(() => other.printed.length, 1)
  assert.doesNotMatch(`${other.printed}`, /Absatz|alle/)
})

test('what was read or written in a translated page is in its place after a restart, when the page is in its own language', async (t) => {
  const lines = Array.from(
    { length: 60 },
    (_, index) => `<p>Der Absatz ${index} mit einem Verweis für alle.</p>`,
  )
  const shown = `<html lang="de"><title>Seite</title>${lines.join('')}`
  const form = `<html lang="de"><title>Seite</title><ul><li>${lines[0]}<input placeholder="Der Absatz mit einem Verweis"></ul>`
  const site = await startTestSite(t, { '/middle': shown, '/end': shown, '/form': form })
  const more = Array.from({ length: 60 }, (_, index) => ` more${index}`).join('')
  translateBy(server, (text) => inEnglish(text) + more)
  const options = { profile: newProfile() }
  await storeModel(options.profile, model)
  const before = await openTestBrowser(t, options)
  const reader = new AgentPerson(before)
  const db = new DatabaseSync(join(before.profile.support, 'vexlan.sqlite'), { readOnly: true })
  const stored = db.prepare('SELECT CAST(state AS TEXT) AS state FROM tab_page_state')
  const read = { '/middle': 30, '/end': 59 }
  for (const [path, line] of Object.entries(read)) {
    const page = await reader.openPage(site.url(path))
    await reader.press(...translate)
    const show = (index: number) =>
      page.$$eval('p', (all, at) => all[at]?.scrollIntoView({ block: 'center' }), index)
    for (let index = 0; index <= line; index++) {
      await show(index)
      await reads(
        page,
        `p:nth-of-type(${index + 1})`,
        `The paragraph ${index} with a link for everybody.${more}`,
      )
    }
    await show(line)
    const place = Math.round(await page.evaluate(() => scrollY))
    await eventually(() => stored.all().some(({ state }) => String(state).includes(`"y":${place}`)), true)
  }
  const formPage = await reader.openPage(site.url('/form'))
  await reader.press(...translate)
  await reads(formPage, 'p', `The paragraph 0 with a link for everybody.${more}`)
  await eventually(
    () => formPage.$eval('input', ({ placeholder }) => placeholder),
    `The paragraph with a link${more}`,
  )
  await formPage.type('input', 'Kiel')
  await eventually(() => stored.all().some(({ state }) => String(state).includes('Kiel')), true)
  db.close()
  await before.close()

  const again = new AgentPerson(await openTestBrowser(t, options))
  const restoredForm = await again.pageAt(site.url('/form'))
  await eventually(() => restoredForm.$eval('input', ({ value }) => value), 'Kiel')
  await pressKey(again.window, 'Control+PageUp')
  for (const [path, line] of Object.entries(read).reverse()) {
    const page = await again.pageAt(site.url(path))
    const isInSight = () =>
      page.$$eval(
        'p',
        (all, at) => {
          const { top = -1, bottom = 0 } = all[at]?.getBoundingClientRect() ?? {}
          return top >= 0 && bottom <= innerHeight
        },
        line,
      )
    await eventually(isInSight, true)
    await pressKey(again.window, 'Control+PageUp')
  }
})

test('the reader shows a translated article in the person’s language to its end, or as it was written', async (t) => {
  const vector = `<mjx-container><svg></svg><mjx-assistive-mml><math><mi mathvariant="bold-italic">r</mi></math></mjx-assistive-mml></mjx-container>`
  const paragraph = (number: number) =>
    `<p>${`Der Absatz ${number} mit einem Verweis für alle. `.repeat(6)}${vector}</p>`
  const text = Array.from({ length: 40 }, (_, index) => paragraph(index)).join('')
  const site = await startTestSite(t, {
    '/': `<html lang="de"><title>Der Verweis für alle</title><article><h1>Der Verweis für alle</h1>${text}</article>`,
  })
  translateBy(server, inEnglish)
  // One answer that breaks off costs nobody anything.
  const { model } = server.state
  let broken = 0
  server.state.model = async (body) => {
    const reply = (await model?.(body)) ?? {}
    const { text = [] } = reply
    return broken++ > 0 ? reply : { ...reply, text: text.slice(0, -2), breaksOff: true }
  }
  const page = await person.openPage(site.url('/'))
  await person.press(...translate)
  await page.waitForFunction(() =>
    [...document.querySelectorAll('p')]
      .slice(0, 4)
      .every((each) => each.textContent.startsWith('The paragraph')),
  )
  assert.equal(await person.window.$('[data-testid="page-translation-failure"]'), null)
  await person.press('browser-page-menu-button', 'browser-page-menu-reader-action')
  const shows = (words: string) => person.window.waitForSelector(`[data-testid="reader"] ::-p-text(${words})`)
  await shows('The paragraph 0 with a link')
  assert.equal(
    await person.window.$eval('[data-testid="reader"] h1', ({ textContent }) => textContent),
    'The link for everybody',
  )
  await person.window.waitForSelector('[data-testid="reader"] [data-tex="\\\\boldsymbol{r}"]')
  await person.window.keyboard.press('End')
  await shows('The paragraph 39 with a link')
  // Back to the author's words, and once more into the person's, without leaving the place.
  await person.press(...translate)
  await shows('Der Absatz 39 mit einem')
  await person.press(...translate)
  await shows('The paragraph 39 with a link')
  await eventually(phase, 'whole')
})

test('what goes wrong on the way is told, and what has come stays', async (t) => {
  const site = await startTestSite(t, {
    '/': `<html lang="de"><p>Der Absatz mit <b>einem Verweis</b> für alle</p><p id="code" translate="no">Der Absatz</p>
      <p id="own">This is what the reader can read already.</p><p id="late">Der Verweis</p>`,
  })
  // The first sentence loses its marks, so that its pieces are asked for.
  const wishes = translateBy(server, (text) =>
    text === 'Der Verweis' ? undefined : inEnglish(text).replace(/<.*?>/g, ''),
  )
  const page = await person.openPage(site.url('/'))
  server.failures.push(401)
  await person.press(...translate, 'page-translation-retry')
  await reads(page, 'p', 'The paragraph with a link for everybody')
  await reads(page, '#own', 'This is what the reader can read already.')
  await reads(page, '#code', 'Der Absatz')
  assert.deepEqual(
    wishes.flatMap(({ texts }) => texts).filter((text) => !text.includes('Der Verweis')),
    ['Der Absatz mit <m1>einem Verweis</m1> für alle', 'Der Absatz mit', 'einem Verweis', 'für alle'],
  )
  await person.press('browser-desktop-menu', 'settings', 'browser-settings-category-6')
  await person.press('browser-settings-disable-ai', 'browser-disable-ai-confirm')
  await person.window.keyboard.press('Escape')
  await person.press(...translate)
  await reads(page, 'p', 'Der Absatz mit einem Verweis für alle')
  await person.press('browser-page-menu-button')
  await person.window.waitForSelector('[data-testid="browser-page-find-action"]')
  assert.equal(await person.window.$('[data-testid="browser-page-translate-action"]'), null)
})
