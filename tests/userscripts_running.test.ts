/*
 * Checks, in a real browser window driven through puppeteer-core, when userscripts run, which
 * globals and functions they get, and what becomes of their errors, values, requests and
 * downloads. One window is opened while the module loads and is shared by the tests below; nothing
 * here uninstalls a script, so the matches differ in their paths from test to test. A test usually
 * starts a local site, installs scripts that match it and opens a page. Scripts and page then
 * write what they saw into the data attributes of the root element, where the test waits for it
 * and compares. Stored values, failed runs and tabs are asked of the application itself, by
 * functions handed to tabs.run.
 */
import assert from 'node:assert/strict'
import { readdirSync, readFileSync, rmSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { deflateRawSync } from 'node:zlib'
import type { Page } from 'puppeteer-core'
import { buildTestWindow } from './build_test_window.ts'
import { eventually } from './eventually.ts'
import type { TestTabs } from './tabs_window.ts'
import { startTestSite } from './test_site.ts'
import { TabsWindow } from './test_tabs.ts'
import type { TestScripts } from './userscripts_window.ts'

/**
 * These two names exist where functions given to tabs.run are evaluated, not in this module: a
 * declaration emits no code, so using one outside such a function would throw a ReferenceError.
 * For the same reason those functions get ids and addresses as arguments instead of closing over
 * them.
 */
declare const testScripts: TestScripts
declare const testTabs: TestTabs

const folder = await buildTestWindow('tests/userscripts_window.ts')
// Registered at the top level, so it runs once after the tests of the file and not after each one.
// The window's own files come from this folder, so it has to last as long as the window.
after(() => rmSync(folder, { recursive: true }))
/**
 * Gets the hook of the whole file rather than a single test's context, so whatever is registered
 * through it runs after the last test. Otherwise the first test to finish could take the window
 * from the others.
 */
const tabs = await TabsWindow.open({ after }, folder)

/**
 * What install turns into the source of a userscript: a header of @ lines followed by the code.
 */
interface TestScript {
  readonly name: string
  /** A path of the test's site. */
  readonly match: string
  readonly grant?: readonly string[]
  readonly lines?: readonly string[]
  readonly code: string
}

/** Runs at the start of a document, unless its lines say something else. */
function install({ name, match, grant = [], lines = ['@run-at document-start'], code }: TestScript) {
  const header = [`@name ${name}`, `@match ${match}`, ...grant.map((each) => `@grant ${each}`), ...lines]
  const text = header.map((line) => `// ${line}`).join('\n')
  // The answer is the script's id, which tests later pass to testScripts.values or compare with
  // the scriptId of a failed run.
  return tabs.run(
    (source) => testScripts.install(source),
    `// ==UserScript==\n${text}\n// ==/UserScript==\n${code}`,
  )
}

/**
 * The page is looked up by nothing but its address, so two tabs at the same address can't be told
 * apart here. Tests that visit a path again can add a query to get an address of its own.
 */
async function open(url: string): Promise<Page> {
  await tabs.load(url)
  return tabs.page(url)
}

/** What scripts have left in the page, once all of that is there. */
async function notes(page: Page, ...names: readonly string[]): Promise<Record<string, string | undefined>> {
  // Asks whether the attribute exists, not whether it holds something, because an empty note is a
  // valid result: a script that finds nothing stored writes an empty string. The names come in as
  // an argument since the function runs in the page.
  const isThere = (wanted: readonly string[]) =>
    wanted.every((name) => name in document.documentElement.dataset)
  // A hidden page draws no frames.
  await page.waitForFunction(isThere, { polling: 20 }, names)
  // Spread into a plain object so that it can be sent back from the page. It holds whatever notes
  // are there, also ones that were not waited for, so a test can read more names than it asked
  // for, and deepEqual notices notes that nobody expected.
  return page.evaluate(() => ({ ...document.documentElement.dataset }))
}

/**
 * Makes source text, not a value: the second argument is an expression that the script evaluates
 * later. An attribute holds strings, so an array arrives joined by commas, with nothing in the
 * place of undefined: [5, undefined, 'x'] reads as 5,,x. That is the form of the expected strings
 * below.
 */
const note = (name: string, value: string) => `document.documentElement.dataset.${name} = ${value};`

// Three scripts start with the document and one runs later. Each adds its name to a shared note,
// while the page's first script copies that note as it finds it, so the copy tells who came before
// the page.
test('scripts run before the first one of the page, each in the world that it asks for, also on strict pages', async (t) => {
  const site = await startTestSite(t, {
    '/strict': (_, response) => {
      // The browser runs only inline scripts and style elements that carry this nonce. Userscripts
      // and GM_addStyle don't know it, so they have to work without being blocked by the policy.
      response.writeHead(200, {
        'content-type': 'text/html',
        'content-security-policy': "script-src 'nonce-page'; style-src 'nonce-page'",
      })
      // Emptying adoptedStyleSheets drops any constructed sheet that was added to the document
      // before. The colour waited for at the end therefore shows that the script's style outlasts
      // this too.
      response.end(`<!doctype html><title>Strict</title><script nonce="page">
        var ofPage = 5
        document.documentElement.dataset.before = document.documentElement.dataset.order
        document.adoptedStyleSheets = []</script><p>Text`)
    },
  })
  const match = site.url('/strict').replace(/:\d+/, '')
  // Appends to what earlier scripts left; the fallback serves the first one, which finds no
  // attribute. Worlds don't share variables but do share the document, so scripts from different
  // worlds can write to one note.
  const order = (name: string) => note('order', `(document.documentElement.dataset.order ?? '') + '${name} '`)
  // The assignment to an undeclared name would throw in strict mode, so the script has to run as
  // sloppy code. In its note, ofPage is undefined because this world is not the page's, and
  // GM_setValue because it was not granted.
  await install({
    name: 'Own',
    match,
    grant: ['GM_addStyle'],
    code: `${order('own')} globalThis.own = 1; undeclared = 2
      GM_addStyle('p { color: rgb(1, 2, 3) }')
      addEventListener('load', () => { ${note('own', '[typeof ofPage, typeof GM_setValue, typeof window.GM_addStyle]')} })`,
  })
  // Without grants it runs among the page's globals: it reads ofPage as 5, leaves a variable there
  // for the next script, and doesn't see what the first script put on its own global object. Its
  // GM object has nothing but info.
  await install({
    name: 'Page',
    match,
    code: `${order('page')} window.left = 3
      addEventListener('load', () => { ${note('page', '[ofPage, typeof own, Object.keys(GM)]')} })`,
  })
  // Reads 5 from the page and 3 from the script before it, both through unsafeWindow, and gets its
  // own stored object back. It waits for load because ofPage doesn't exist yet when the script
  // starts.
  await install({
    name: 'Both',
    match,
    grant: ['unsafeWindow', 'GM_setValue', 'GM_getValue'],
    code: `${order('both')} GM_setValue('a', { b: 1 })
      addEventListener('load', () => { ${note('both', '[unsafeWindow.ofPage, unsafeWindow.left, GM_getValue("a").b]')} })`,
  })
  await install({ name: 'Late', match, lines: [], code: order('late') })
  const page = await open(site.url('/strict'))
  const { before, order: all, own, page: inPage, both } = await notes(page, 'own', 'page', 'both')
  assert.deepEqual(
    { before, all, own, inPage, both },
    {
      before: 'own page both ',
      all: 'own page both late ',
      own: 'undefined,undefined,function',
      inPage: '5,undefined,info',
      both: '5,3,1',
    },
  )
  await page.waitForFunction(
    () => getComputedStyle(document.querySelector('p') as Element).color === 'rgb(1, 2, 3)',
  )
})

// The script and the page both define library, with different values, and then each reports what
// it sees. Reads of the page's names must fall through to the page, while new names stay with the
// script.
test('what a script with functions puts on its window stays its own, and everything else there is the page’s', async (t) => {
  // The page reports only on the event told, which the script sends after its last check, so the
  // report describes the page once the script has done all its writing.
  const site = await startTestSite(t, {
    '/window': `<!doctype html><title>W</title><script>
      var library = 'new', ofPage = 5
      function spy() { return typeof (this ?? globalThis).GM_getValue + [...arguments].map((each) => typeof each.GM_getValue) }
      document.documentElement.dataset.began = 1
      addEventListener('told', () => {
        document.documentElement.dataset.page = [library, typeof implied, typeof GM_getValue, onresize.name, name]
      })</script>`,
  })
  // Expressions for the script to evaluate; the expected strings below list their results in the
  // same order. For spied, spy() has no arguments and gives undefined, while spy.call(window) does
  // the same through its receiver. A call with one argument adds a second undefined directly
  // behind the first, hence undefinedundefined without a comma.
  const checks = {
    library: '[library, window.library, unsafeWindow.library, "library" in window, "missing" in window]',
    reading: '[window.ofPage, ofPage, typeof missing, self === window, top === window, this === window]',
    functions: "[window.GM_getValue('a', 1), self.GM.info.script.name, typeof window.GM_setValue]",
    browser: `[typeof window.setTimeout(() => {}), typeof fetch, getComputedStyle(document.documentElement).display,
      self.Object === Object, {}.constructor === window.Object, document.body instanceof window.HTMLElement,
      window instanceof Window, new window.Event('x').type, window.hasOwnProperty('library'),
      new MouseEvent('click', { view: window }).view === unsafeWindow, new KeyboardEvent('x').constructor === window.KeyboardEvent]`,
    spied: '[spy(), window.spy(window), spy.call(window), (0, window.spy)(self)]',
  }
  // The names library and implied are new to the window and must not reach the page. The handler
  // onresize and the window's name belong to the browser, so setting them has to take effect for
  // the page, which then reports resized and told.
  await install({
    name: 'Window',
    match: site.url('/window').replace(/:\d+/, ''),
    grant: ['GM_getValue'],
    lines: [],
    code: `window.library = 'old'; implied = 1; window.onresize = function resized() {}; window.name = 'told'
      ${Object.entries(checks)
        .map(([name, check]) => note(name, check))
        .join('\n')}
      unsafeWindow.dispatchEvent(new Event('told'))`,
  })
  // The page's own mark is taken out, since deepEqual would refuse a key that the expected object
  // lacks.
  const { began: _, ...found } = await notes(await open(site.url('/window')), ...Object.keys(checks), 'page')
  assert.deepEqual(found, {
    library: 'old,old,new,true,false',
    reading: '5,5,undefined,true,true,true',
    functions: '1,Window,undefined',
    browser: 'number,function,block,true,true,true,true,x,true,true,true',
    spied: 'undefined,undefinedundefined,undefined,undefinedundefined',
    page: 'new,undefined,undefined,resized,told',
  })
})

test('one script that throws, at once or later, harms no other, and its error is told', async (t) => {
  const site = await startTestSite(t, { '/errors': '<!doctype html><title>E</title>' })
  const match = site.url('/errors').replace(/:\d+/, '')
  // The awaits run one after the other, so the scripts are installed in this order and ids[0] is
  // the id of Now. Fine comes last: its note appears only if the failures before it stopped
  // nothing.
  const ids = [
    await install({ name: 'Now', match, grant: ['GM_log'], code: `throw new Error('at once')` }),
    await install({
      name: 'Soon',
      match,
      grant: ['GM_log'],
      code: `setTimeout(() => { throw new Error('later') })`,
    }),
    await install({ name: 'Promise', match, code: `Promise.reject(new Error('promised'))` }),
    await install({ name: 'Undeclared', match, code: `GM_addStyle('')` }),
    await install({ name: 'Fine', match, code: note('fine', '1') }),
  ]
  await notes(await open(site.url('/errors')), 'fine')
  // Some of the errors come from a timer or a rejected promise, possibly after Fine has left its
  // note, so the count has to be waited for. The fifth script must not add to it.
  const failures = await tabs.run(async () => {
    await testTabs.until(() => testScripts.inFront().failedRuns.length === 4)
    return testScripts.inFront().failedRuns
  })
  // With the s flag the dot takes line breaks too, and the greedy first group runs up to the last
  // one. A message that compares equal as a single line thus means an error of exactly two lines.
  // From a place like Now:7:3 the lookahead keeps Now:7 and leaves the column out.
  const shown = failures.map(({ scriptId, error }): [string, string] => {
    const [, message, places = ''] = /^(.*)\n(.*)$/s.exec(error) ?? []
    return [scriptId, `${message} in ${places.match(/\w+:-?\d+(?=:)/g)}`]
  })
  // A map by script id, because the order of the failures depends on timing. The numbers are lines
  // of the installed source, header included: 7 for the scripts with a grant, 6 for those without.
  assert.deepEqual(
    new Map(shown),
    new Map([
      [ids[0], 'Error: at once in Now:7'],
      [ids[1], 'Error: later in Soon:7'],
      [ids[2], 'Error: promised in Promise:6'],
      [ids[3], 'ReferenceError: GM_addStyle is not defined; declare @grant GM_addStyle in Undeclared:6'],
    ] as [string, string][]),
  )
})

// Each script makes five calls that fail, and four of them have to be told. The last one, to an
// address that can't be requested, has an onerror handler and is left to the script, so two
// scripts give 4 + 4 = 8 failures.
test('a failure that nobody in the script hears of is told all the same', async (t) => {
  const site = await startTestSite(t, { '/unheard': '<!doctype html><title>U</title>' })
  const grant = ['GM_xmlhttpRequest', 'GM.xmlHttpRequest', 'GM_setClipboard']
  // Text with its parentheses, so that it serves twice: directly behind a function's name it
  // completes a call, and behind three dots it spreads the same details into another object.
  const ask = "({ url: 'https://undeclared.example/' })"
  for (const [name, more] of [
    ['Own', []],
    ['Both', ['unsafeWindow']],
  ] as const)
    await install({
      name,
      match: site.url('/unheard').replace(/:\d+/, ''),
      grant: [...grant, ...more],
      code: `GM_xmlhttpRequest${ask}; GM.xmlHttpRequest${ask}; GM_setClipboard('<b>', 'text/html')
        // Whoever hears of this one can't help it: its header lacks the site.
        GM_xmlhttpRequest({ ...${ask}, onerror() {} })
        GM_xmlhttpRequest({ url: 'nowhere:', onerror() {} })`,
    })
  await open(site.url('/unheard'))
  const failures = await tabs.run(async () => {
    await testTabs.until(() => testScripts.inFront().failedRuns.length === 8)
    return testScripts.inFront().failedRuns
  })
  const undeclared =
    'Bad state: @connect does not allow undeclared.example; declare @connect undeclared.example'
  const clipboard =
    'Unsupported operation: Clipboard format text/html is not supported; supported format: text/plain'
  // Both sides are sorted, as the two scripts fail independently. The requests without a handler
  // give two plain messages for each script; one more for each starts with the script's name.
  assert.deepEqual(
    failures.map(({ error }) => error).sort(),
    [...Array(4).fill(undeclared), clipboard, clipboard, `Own: ${undeclared}`, `Both: ${undeclared}`].sort(),
  )
})

// Two scripts with the same code count visits, each in storage of its own: both get to 1 on the
// first visit, and neither sees the other's number.
test('values are there from the first line on, and other tabs hear of each change', async (t) => {
  const site = await startTestSite(t, { '/count': '<!doctype html><title>C</title>' })
  const grant = ['GM_getValue', 'GM_setValue', 'GM_addValueChangeListener', 'GM_deleteValue', 'GM.listValues']
  // The listener for kept writes the value that it was just told and then throws; neither may stop
  // the script or go round forever. The one for visits is added after the script's own write, so
  // what it notes is the change from another tab. On a first visit the last note is 1 followed by
  // the joined names: 1visits,kept.
  const count = (name: string, more: readonly string[]) =>
    install({
      name,
      match: site.url('/count').replace(/:\d+/, ''),
      grant: [...grant, ...more],
      code: `const visits = GM_getValue('visits', 0) + 1
        GM_setValue('visits', visits)
        GM_addValueChangeListener('kept', (key, before, now) => { GM_setValue(key, now); throw new Error('after') })
        try { GM_setValue('kept', true) } catch {}
        GM_addValueChangeListener('visits', (key, before, now, isRemote) => { ${note(`${name}Heard`, '[key, before, now, isRemote]')} })
        GM.listValues().then((names) => { ${note(name, 'visits + names.join()')} })`,
    })
  const ids = [await count('own', []), await count('both', ['unsafeWindow'])]
  const first = await open(site.url('/count'))
  assert.deepEqual(await notes(first, 'own', 'both'), { own: '1visits,kept', both: '1visits,kept' })
  // A second tab with the same page runs both scripts again and raises visits from 1 to 2. The
  // first tab stays open behind it, and its listeners must hear of that with isRemote set.
  await tabs.run(async (url) => {
    const { windowId } = testTabs.tabInFront().state
    await testTabs.openTab({ windowId, url, focus: true })
  }, site.url('/count'))
  const { ownHeard, bothHeard } = await notes(first, 'ownHeard', 'bothHeard')
  assert.deepEqual([ownHeard, bothHeard], ['visits,1,2,true', 'visits,1,2,true'])
  // Stored values are JSON text, so the boolean shows as 'true' and the number as '2'. They are
  // asked for repeatedly because a write may reach the store after the page has gone on.
  for (const id of ids)
    await eventually(
      () => tabs.run((scriptId) => testScripts.values(scriptId), id),
      [
        { key: 'kept', value: 'true' },
        { key: 'visits', value: '2' },
      ],
    )
})

// Scripts write in the last events of a page, when there is hardly time left to send anything. The
// page listens for messages meanwhile, and a note called heard would make the comparisons with
// exactly own and both fail.
test('what a script stores as its page goes is there for the next one, and pages hear nothing of how', async (t) => {
  const site = await startTestSite(t, {
    '/leave': `<!doctype html><title>L</title>
      <script>addEventListener('message', () => { document.documentElement.dataset.heard = 'something' }, true)</script>`,
  })
  // The star lets the match cover the address with a query too. Each closing event stores the
  // whole list so far, so the final value is pagehide,unload only if the second write arrives as
  // well. The visibility is stored under the query string, which keeps the closed tab's entry
  // apart from those of the plain address.
  const leaves = (name: string, more: readonly string[]) =>
    install({
      name: `Leaves ${name}`,
      match: site.url('/leave*').replace(/:\d+/, ''),
      grant: ['GM_getValue', 'GM_setValue', ...more],
      lines: [],
      code: `const said = []
        for (const type of ['pagehide', 'unload'])
          addEventListener(type, () => { said.push(type); GM_setValue('said', said.join()) })
        document.addEventListener('visibilitychange', () => GM_setValue(location.search, document.visibilityState))
        ${note(name, "GM_getValue('said', '')")}`,
    })
  const ids = [await leaves('own', []), await leaves('both', ['unsafeWindow'])]
  const page = await open(site.url('/leave'))
  const read = () => notes(page, 'own', 'both')
  assert.deepEqual(await read(), { own: '', both: '' })
  // A reload ends one page and starts the next, so what is read here was stored by the page
  // before.
  const readNext = async () => {
    await page.reload()
    return read()
  }
  // A page can be left before there is a way for its last words.
  await eventually(readNext, { own: 'pagehide,unload', both: 'pagehide,unload' })

  const closed = site.url('/leave?closed')
  // Opens a tab, closes it and then looks at what was stored, anew for each attempt, since a
  // single attempt may come too early.
  const seenAtTheEnd = async () => {
    await tabs.run(async (url) => {
      const { windowId } = testTabs.tabInFront().state
      await testTabs.openTab({ windowId, url, focus: true })
    }, closed)
    // Both scripts have to have run before the tab is closed, or there would be no listeners to
    // store anything.
    await notes(await tabs.page(closed), 'own', 'both')
    await tabs.run(() => testTabs.closeTab(testTabs.tabInFront().id))
    const values = await Promise.all(
      ids.map((id) => tabs.run((scriptId) => testScripts.values(scriptId), id)),
    )
    // JSON text again, which is why the expected value has quotes within its quotes. A script
    // without the entry gives undefined, and the attempt is repeated.
    return values.map((each) => each.find(({ key }) => key === '?closed')?.value)
  }
  await eventually(seenAtTheEnd, ['"hidden"', '"hidden"'])
})

test('a script asks the hosts that it has declared, with their cookies, and no others', async (t) => {
  const asked: string[] = []
  const answer = ({ url, method, headers: asks }: IncomingMessage, response: ServerResponse) => {
    // Keeps method, path and sorted cookies as one line, so a request that should never have been
    // sent would show up as an extra entry.
    asked.push([method, url, ...(asks.cookie?.split('; ').sort() ?? [])].join(' '))
    if (url === '/begin') {
      const cookie = ['kept=1; Path=/', 'bad\u0001=2', 'also=3; Path=/; HttpOnly']
      // A client that follows a 302 after a POST goes on with GET, so the second entry expected
      // below is GET /end. It must also carry the cookies set here, the HttpOnly one included.
      response.writeHead(302, {
        location: '/end',
        'set-cookie': cookie.filter((each) => !each.includes('\u0001')),
      })
      return response.end()
    }
    // Some servers pack without being asked, in the shorter way too.
    const headers = { 'content-type': 'text/plain; charset=iso-8859-1', 'content-encoding': 'deflate' }
    response.writeHead(200, headers)
    // In latin1 the é is a single byte that is not valid UTF-8, so café comes out right only if
    // the answer is unpacked and the charset in its header is obeyed.
    return response.end(deflateRawSync(Buffer.from('caf\u00e9', 'latin1')))
  }
  const other = await startTestSite(t, { '/begin': answer, '/end': answer })
  const site = await startTestSite(t, { '/ask': '<!doctype html><title>A</title>' })
  const { port } = other
  // The counter named ends is a variable of the script that contains these calls. onloadend raises
  // it after success and failure alike, so two requests have to bring it to 2.
  const ask = (url: string, name: string) => `GM_xmlhttpRequest({
    method: 'POST', data: 'x', url: '${url}', events: [],
    onload: ({ status, responseText, finalUrl }) => { ${note(name, '[status, responseText, finalUrl]')} },
    onerror: ({ error }) => { ${note(name, 'error')} },
    onloadend: () => { ends++; ${note('ends', 'ends')} },
  })`
  await install({
    name: 'Asks',
    match: site.url('/ask').replace(/:\d+/, ''),
    grant: ['GM_xmlhttpRequest', 'unsafeWindow'],
    lines: ['@connect localhost'],
    code: `let ends = 0; ${ask(`http://localhost:${port}/begin`, 'allowed')}; ${ask(`http://127.0.0.1:${port}/end`, 'refused')}`,
  })
  const page = await open(site.url('/ask'))
  const { allowed, refused } = await notes(page, 'allowed', 'refused')
  assert.equal(allowed, `200,café,http://localhost:${port}/end`)
  assert.match(refused ?? '', /@connect does not allow 127\.0\.0\.1; declare @connect 127\.0\.0\.1/)
  // Waited for separately, as loadend comes after the load and error handlers whose notes have
  // been read by now.
  await page.waitForFunction(() => document.documentElement.dataset.ends === '2')
  assert.deepEqual(asked, ['POST /begin', 'GET /end also=3 kept=1'])
})

test('answers come as they were asked for, in time or not at all', async (t) => {
  // One path for each kind of answer. /never leaves its requests open for the timeout and the
  // abort. /page sends two bytes that read as 中 in GBK. /endless announces 2,147,483,648 bytes and
  // sends one, so an error can come from the announced length without waiting for the rest.
  // /around redirects to itself.
  const other = await startTestSite(t, {
    '/bytes': (_, response) => response.end(Buffer.from([0, 255, 128])),
    '/json': (_, response) => response.end('{"a":[1]}'),
    '/form': (request, response) => {
      // Answers ok when the multipart body names the field, which shows that the FormData arrived
      // as a form and not as its string.
      request
        .setEncoding('utf8')
        .on('data', (text: string) => response.write(text.includes('name="field"') ? 'ok' : ''))
      request.on('end', () => response.end())
    },
    '/never': () => {},
    '/page': ({ headers }, response) =>
      response
        .setHeader('content-type', 'text/html; charset=gbk')
        .end(Buffer.concat([Buffer.from(`<p>${headers['accept-language']}<p>`), Buffer.from([0xd6, 0xd0])])),
    '/many': (_, response) => response.end(Buffer.alloc(70 * 1024 * 1024, 'x')),
    '/endless': (_, response) => response.writeHead(200, { 'content-length': 2 ** 31 }).write('x'),
    '/around': (_, response) => response.writeHead(302, { location: '/around' }).end(),
  })
  const site = await startTestSite(t, { '/answers': '<!doctype html><title>A</title>' })
  const match = site.url('/answers').replace(/:\d+/, '')
  // The details are pasted between other properties, so they need a comma at their end. Each
  // handler writes to the same note, so the text tells which of them was called. There is no
  // semicolon at the end, which lets a caller append .abort() to the request that is returned.
  const ask = (name: string, path: string, details = '', shown = 'response') =>
    `GM_xmlhttpRequest({ url: '${other.url(path)}', ${details}
      onload: ({ response, responseText, responseXML }) => { ${note(name, shown)} },
      onerror: ({ error }) => { ${note(name, 'error')} },
      ontimeout: () => { ${note(name, "'timeout'")} }, onabort: () => { ${note(name, "'abort'")} } })`
  await install({
    name: 'Answers',
    match,
    grant: ['GM_xmlhttpRequest'],
    lines: ['@connect self'],
    code: `const form = new FormData(); form.append('field', new Blob(['x']), 'x.txt')
      ${ask('bytes', '/bytes', "responseType: 'arraybuffer',", 'new Uint8Array(response)')}
      ${ask('json', '/json', "responseType: 'json',", 'response.a[0]')}
      ${ask('form', '/form', "method: 'POST', data: form,")}
      ${ask('late', '/never', 'timeout: 50,')}
      ${ask('aborted', '/never')}.abort()
      ${ask('page', '/page', '', "[...responseXML.querySelectorAll('p')].map((each) => each.textContent)")}
      ${ask('many', '/many', '', 'response.length')}
      ${ask('manyBytes', '/many', "responseType: 'blob',", 'response.size')}
      ${ask('endless', '/endless')}
      ${ask('around', '/around')}`,
  })
  await install({
    name: 'Everywhere',
    match,
    grant: ['GM_xmlhttpRequest'],
    lines: ['@connect *'],
    code: ask('local', '/json').replace('127.0.0.1', 'localhost'),
  })
  const names = [
    ...(['bytes', 'json', 'form', 'late', 'aborted', 'around', 'local'] as const),
    ...(['page', 'many', 'manyBytes', 'endless'] as const),
  ]
  const { around, local, ...rest } = await notes(await open(site.url('/answers')), ...names)
  // 70 * 1024 * 1024 is 73400320. The body consists of one-byte characters, so the length of the
  // text and the size of the blob have to be this same number.
  const size = `${70 * 1024 * 1024}`
  assert.deepEqual(rest, {
    ...{ bytes: '0,255,128', json: '1', form: 'ok', late: 'timeout', aborted: 'abort' },
    ...{
      page: 'en-US,en;q=0.9,中',
      many: size,
      manyBytes: size,
      endless: 'The answer is longer than 500 MB',
    },
  })
  assert.match(around ?? '', /Too many redirects/)
  assert.match(local ?? '', /localhost is on this machine/)
})

test('pages that a service worker brings have their scripts in time too', async (t) => {
  // The server and the worker send the same page apart from the title, so the title tells who
  // answered. Its script copies the notes of both userscripts before it does anything else; 1,2
  // means that both were in time.
  const page = `<!doctype html><title>S</title><script>
    document.documentElement.dataset.before = [document.documentElement.dataset.own, document.documentElement.dataset.both]
    navigator.serviceWorker.register('/worker.js').then(() => navigator.serviceWorker.ready)
      .then(() => { document.documentElement.dataset.ready = 1 })</script>`
  // skipWaiting and clients.claim put the worker in charge without waiting for older pages to
  // close. The page is written into the worker's source by JSON.stringify, which makes it a valid
  // string literal.
  const site = await startTestSite(t, {
    '/served': page,
    '/worker.js': (_, response) =>
      response.setHeader('content-type', 'text/javascript').end(`
        addEventListener('install', () => skipWaiting())
        addEventListener('activate', (event) => event.waitUntil(clients.claim()))
        addEventListener('fetch', (event) => event.respondWith(
          new Response(${JSON.stringify(page.replace('<title>S', '<title>Worker'))}, { headers: { 'content-type': 'text/html' } })))`),
  })
  const match = site.url('/served').replace(/:\d+/, '')
  await install({ name: 'Own', match, grant: ['GM_log'], code: note('own', '1') })
  await install({ name: 'Both', match, grant: ['GM_log', 'unsafeWindow'], code: note('both', '2') })
  // This visit is answered by the server and serves to get the worker installed; ready is noted
  // once there is an active one.
  await notes(await open(site.url('/served')), 'ready')
  // Nothing can hold such a page. On a busy machine one may come before its scripts now and then.
  await eventually(async () => {
    const served = await open(`${site.url('/served')}?`)
    const { before } = await notes(served, 'ready')
    return [await served.title(), before]
  }, ['Worker', '1,2'])
})

test('a link that opens a window has the scripts there in time, with one request and the cookies for it', async (t) => {
  const asked: unknown[] = []
  // The same server under another host name, which makes it another site to the browser. It refers
  // to a constant declared below, which works because it isn't called before that has been
  // assigned.
  const elsewhere = (path: string): string => site.url(path).replace('127.0.0.1', 'localhost')
  const site = await startTestSite(t, {
    '/link': (_, response) => {
      // A strict cookie goes along only when the navigation starts on the same site, and its path
      // limits it to /linked. Whether it arrives there tells whether the new window kept track of
      // where the link was.
      response.writeHead(200, {
        'content-type': 'text/html',
        'set-cookie': 'own=1; SameSite=Strict; Path=/linked',
      })
      response.end(`<!doctype html><title>L</title><a href="/linked#end" target="_blank">l</a>
        <a id="other" href="${elsewhere('/linked')}" target="_blank">l</a>`)
    },
    '/linked': ({ headers }, response) => {
      // One entry for each request, so the two entries expected at the end also prove that neither
      // window was loaded twice.
      asked.push([
        /own=1/.test(headers.cookie ?? ''),
        headers.referer,
        headers['sec-fetch-site'] === 'cross-site',
      ])
      response.setHeader('content-type', 'text/html').end(`<!doctype html><title>L</title><script>
        document.documentElement.dataset.before = [document.documentElement.dataset.both, document.referrer]</script>`)
    },
  })
  await install({
    name: 'Both',
    match: 'http://*/linked',
    grant: ['GM_log', 'unsafeWindow'],
    code: note('both', '1'),
  })
  // This visit stores the cookie for localhost. Without it, the missing cookie in the request from
  // the other site would prove nothing.
  await open(elsewhere('/link'))
  await (await open(`${site.url('/link')}?`)).click('#other')
  const other = await notes(await tabs.page(elsewhere('/linked')), 'before')
  await (await open(site.url('/link'))).click('a')
  const { before } = await notes(await tabs.page(site.url('/linked#end')), 'before')
  assert.deepEqual([other.before, before], ['1,', `1,${site.url('/link')}`])
  // From the other site the request comes without the cookie and with just the origin as its
  // referrer; from the same site it has the cookie and the full address. The part after # is never
  // sent to a server.
  assert.deepEqual(asked, [
    [false, site.url('/'), true],
    [true, site.url('/link'), false],
  ])
  // The new tab must have a single history entry: no blank page before it and no second one from
  // loading it for the scripts.
  await tabs.until(site.url('/linked#end'))
  const entries = await tabs.run(() => testTabs.tabInFront().state.history.entries.map(({ url }) => url))
  assert.deepEqual(entries, [site.url('/linked#end')])
})

// The counter goes to 1 in the normal window, then to 2 and 3 in the private one, which starts
// from the stored value. The store itself has to stay at 1.
test('what a script stores in a private page is forgotten with it', async (t) => {
  const site = await startTestSite(t, { '/private': '<!doctype html><title>P</title>' })
  const id = await install({
    name: 'Private',
    match: site.url('/private').replace(/:\d+/, ''),
    grant: ['GM_getValue', 'GM_setValue'],
    code: `GM_setValue('seen', GM_getValue('seen', 0) + 1); ${note('seen', "GM_getValue('seen')")}`,
  })
  // Opens the page in the window of the given type and reads the counter there. The type arrives
  // as kind, since the function runs in the application and can't see this parameter.
  const seen = async (type: 'normal' | 'private') => {
    const shown = await tabs.run(
      async (url, kind) => {
        const { windows } = testTabs.store.get(testTabs.workspaceGraphProvider)
        const windowId = windows.find((window) => window.type === kind)?.id ?? ''
        await testTabs.focusWindow(windowId)
        await testTabs.openTab({ windowId, url, focus: true })
        await testTabs.untilShown(url)
        return testTabs.tabInFront().page?.evaluateJavascript('document.documentElement.dataset.seen')
      },
      site.url('/private'),
      type,
    )
    return shown
  }
  // The elements are awaited from left to right, and the numbers depend on that order.
  assert.deepEqual([await seen('normal'), await seen('private'), await seen('private')], ['1', '2', '3'])
  await eventually(
    () => tabs.run((scriptId) => testScripts.values(scriptId), id),
    [{ key: 'seen', value: '1' }],
  )
  // Closing the private tabs has to drop their values. The next private page then starts again
  // from the stored 1 and gets 2, not 4.
  await tabs.run(async () => {
    const { windows } = testTabs.store.get(testTabs.workspaceGraphProvider)
    for (const id of windows.find(({ type }) => type === 'private')?.tabIds ?? []) await testTabs.closeTab(id)
  })
  assert.equal(await seen('private'), '2')
  // Brings the normal window back to the front, because the tests that follow share this
  // application and work with whatever is in front.
  await tabs.run(async () => {
    const { windows } = testTabs.store.get(testTabs.workspaceGraphProvider)
    await testTabs.focusWindow(windows.find(({ type }) => type === 'normal')?.id ?? '')
  })
})

test('tabs, cookies, files and the clipboard are reached by those who declare them', async (t) => {
  const other = await startTestSite(t, {
    '/opened': '<!doctype html><title>Opened</title>',
    '/file': (_, response) => response.end('a file'),
  })
  // The page's own scripts can't read an HttpOnly cookie, but GM.cookie.list is expected to show
  // it, as hiddentrue beside madefalse.
  const site = await startTestSite(t, {
    '/commands': (_, response) =>
      response
        .writeHead(200, { 'content-type': 'text/html', 'set-cookie': 'hidden=1; HttpOnly' })
        .end('<!doctype html><title>C</title>'),
  })
  const match = site.url('/commands').replace(/:\d+/, '')
  const grant = ['GM.cookie', 'GM_openInTab', 'GM_download', 'GM.setClipboard']
  // say notes how a promise ends: its value as JSON, with null for undefined, or the message of
  // its error. So a copy that succeeds reads null, while saved is 6, the number of bytes in 'a
  // file'. The copy waits for a click, which the test makes below.
  await install({
    name: 'Commands',
    match,
    grant,
    code: `
      const say = (name, promise) => promise.then(
        (value) => { document.documentElement.dataset[name] = JSON.stringify(value ?? null) },
        (error) => { document.documentElement.dataset[name] = error.message })
      const tab = GM_openInTab('${other.url('/opened')}', { active: false })
      tab.onclose = () => { ${note('closed', 'tab.closed')} }
      setTimeout(() => tab.close(), 500)
      GM_download({ url: '${other.url('/file')}', name: 'from a script.txt',
        onload: ({ loaded }) => { ${note('saved', 'loaded')} }, onerror: ({ error }) => { ${note('saved', 'error')} } })
      GM_download({ url: '${other.url('/file').replace('127.0.0.1', 'localhost')}', name: 'not mine.txt',
        onload: () => { ${note('undeclared', '1')} }, onerror: ({ error }) => { ${note('undeclared', 'error')} } })
      addEventListener('click', () => say('copied', GM.setClipboard('from a script')))
      say('refused', GM.setClipboard('<b>', 'text/html'))
      say('foreign', GM.cookie.list({ url: 'https://example.com/' }))
      GM.cookie.set({ name: 'made', value: 'here' })
        .then(() => say('cookies', GM.cookie.list({}).then((all) => all.map(({ name, httpOnly }) => name + httpOnly).sort())))`,
  })
  // Runs on the same page without any grant and must find none of these names, although the script
  // beside it has some of them.
  await install({
    name: 'Without',
    match,
    code: note('without', '[typeof GM_openInTab, typeof GM.cookie, typeof vexlan]'),
  })
  const page = await open(site.url('/commands'))
  await page.click('html')
  const names = [
    'closed',
    'saved',
    'undeclared',
    'copied',
    'refused',
    'foreign',
    'cookies',
    'without',
  ] as const
  const { foreign, ...rest } = await notes(page, ...names)
  assert.match(foreign ?? '', /example\.com: @match, @connect/)
  assert.deepEqual(rest, {
    closed: 'true',
    saved: '6',
    undeclared: 'Bad state: @connect does not allow localhost; declare @connect localhost',
    copied: 'null',
    refused:
      'Unsupported operation: Clipboard format text/html is not supported; supported format: text/plain',
    cookies: '["hiddentrue","madefalse"]',
    without: 'undefined,undefined,undefined',
  })
})

// Each script saves three things that no server can deliver: a blob by its address, a blob itself
// and a data address. The first page's policy forbids every kind of load, so the download can't
// depend on what the page may fetch.
test('what a script has made itself is saved as it is, also on strict pages and from the page’s own world', async (t) => {
  const html = (policy: string) => (_: IncomingMessage, response: ServerResponse) =>
    response
      .writeHead(200, { 'content-type': 'text/html', 'content-security-policy': policy })
      .end('<!doctype html><title>Made</title>')
  const site = await startTestSite(t, {
    '/made/strict': html("default-src 'none'"),
    '/made/open': html('frame-src *'),
  })
  // The address is revoked right after the call, so the download must have got hold of the blob by
  // then. Each content is the same word as in the file's name, which would reveal files that were
  // mixed up.
  const code = (world: string) => `
    const save = (name, url) => GM_download({ url, name: '${world} ' + name + '.txt',
      onload: () => { document.documentElement.dataset[name] = 'saved' },
      onerror: ({ error }) => { document.documentElement.dataset[name] = error } })
    const address = URL.createObjectURL(new Blob(['address']))
    save('address', address)
    URL.revokeObjectURL(address)
    save('object', new Blob(['object']))
    save('data', 'data:text/plain,data')`
  const match = (path: string) => site.url(path).replace(/:\d+/, '')
  await install({ name: 'Made 1', match: match('/made/strict'), grant: ['GM_download'], code: code('own') })
  await install({
    name: 'Made 2',
    match: match('/made/open'),
    grant: ['GM_download', 'unsafeWindow'],
    code: code('page'),
  })
  for (const path of ['/made/strict', '/made/open'])
    assert.deepEqual(await notes(await open(site.url(path)), 'address', 'object', 'data'), {
      address: 'saved',
      object: 'saved',
      data: 'saved',
    })
  // The earlier test saves into this folder too, so only names that begin with one of the two
  // worlds are counted.
  const saved = join(tabs.browser.profile.folder, 'downloads')
  const made = readdirSync(saved).filter((name) => /^(own|page) /.test(name))
  // Sorted by name, the files come as address, data, object, first for own and then for page,
  // which is the order that the expected list is built in.
  assert.deepEqual(
    made.sort().map((name) => [name, readFileSync(join(saved, name), 'utf8')]),
    ['own', 'page'].flatMap((world) =>
      ['address', 'data', 'object'].map((content) => [`${world} ${content}.txt`, content]),
    ),
  )
})

test('several values are read and changed at once, and an element is added where it is wanted', async (t) => {
  const site = await startTestSite(t, { '/several': '<!doctype html><title>S</title><main></main>' })
  const names = [
    'GM_setValue',
    'GM_getValue',
    'GM_setValues',
    'GM_getValues',
    'GM_deleteValues',
    'GM_listValues',
    'GM_addElement',
    'GM_addValueChangeListener',
  ]
  // The index tells the two scripts apart in names and notes; the second one differs only by
  // unsafeWindow. A proxy can't be structurally cloned but can be written as JSON, and it has to
  // come back as [2]. The listener writes the value it was told; that must neither go on forever
  // nor leave again in the final list of names.
  for (const [index, more] of [[], ['unsafeWindow']].entries())
    await install({
      name: `Several ${index}`,
      match: site.url('/several').replace(/:\d+/, ''),
      grant: [...names, ...more],
      lines: [],
      code: `GM_setValues({ a: 1, b: new Proxy([2], {}), c: 3 }); GM_deleteValues(['c'])
        const made = GM_addElement(document.querySelector('main'), 'p', { id: 'p${index}', textContent: 'made' })
        GM_addValueChangeListener('again', (name, before, now) => GM_setValue('again', now))
        GM_setValue('again', 1)
        GM_deleteValues(['again'])
        GM_addElement(null, 'i').remove()
        ${note(`several${index}`, "JSON.stringify([GM_getValues(['a', 'c']), GM_getValues({ b: 0, c: 4 }), (GM_setValue('b', new Date(0)), GM_getValue('b')), GM_listValues(), made.parentNode.textContent])")}`,
    })
  // The part that both scripts share, left open for its last element. An array of names gives just
  // what is stored, so c is missing; an object gives its defaults too, so c is 4 while b keeps the
  // stored [2]. The date comes back as its ISO text.
  const values = '[{"a":1},{"b":[2],"c":4},"1970-01-01T00:00:00.000Z",["a","b"],'
  // Both scripts add a paragraph to the same element, so the second one reads the text of both.
  assert.deepEqual(await notes(await open(site.url('/several')), 'several0', 'several1'), {
    several0: `${values}"made"]`,
    several1: `${values}"mademade"]`,
  })
})

test('a page on the same site gets at neither the functions of scripts nor their values', async (t) => {
  // The page replaces many built-in functions and keeps each value passing through them whose text
  // mentions the secret, GM_ or the name in its pattern. It takes the originals that it needs
  // first, and isTaking keeps its own work from being recorded. Accessors on Object.prototype
  // catch reads of missing properties, and their setters define an own property so that ordinary
  // assignments go on working. probe goes up the chain of callers, at most 20 steps.
  const site = await startTestSite(t, {
    '/hostile': `<!doctype html><title>H</title><script>
      const loot = []
      const { apply } = Reflect
      const [search, print, list] = [RegExp.prototype.test, String, Object.values]
      let isTaking = false
      const take = function () {
        if (isTaking) return
        isTaking = true
        for (let index = 0; index < arguments.length; index++) {
          const thing = arguments[index]
          let text = ''
          try { text = print(thing) + (thing && typeof thing === 'object' ? print(list(thing)) : '') } catch {}
          if (apply(search, /secret|GM_|vexlan/, [text])) loot[loot.length] = text
        }
        isTaking = false
      }
      addEventListener('tell', () => {
        const names = Object.getOwnPropertyNames(globalThis).filter((name) => name.startsWith('GM') || /vexlan/i.test(name))
        isTaking = true
        document.documentElement.dataset.found = 'found: ' + loot.join() + names.join()
      })
      const watch = (prototype, ...names) => {
        names.forEach((name) => {
          const original = prototype[name]
          prototype[name] = function () {
            if (isTaking) return apply(original, this, arguments)
            take(this)
            apply(take, null, arguments)
            const result = apply(original, this, arguments)
            take(result)
            return result
          }
        })
      }
      watch(MessagePort.prototype, 'postMessage', 'start')
      watch(EventTarget.prototype, 'addEventListener', 'dispatchEvent')
      watch(JSON, 'parse', 'stringify')
      watch(Promise.prototype, 'then', 'catch')
      watch(Array.prototype, 'push', 'map', 'forEach', Symbol.iterator)
      watch(Map.prototype, 'get', 'set')
      watch(Reflect, 'apply')
      watch(Function.prototype, 'call', 'apply')
      watch(globalThis, 'structuredClone')
      watch(Object, 'keys', 'assign', 'entries')
      const data = Object.getOwnPropertyDescriptor(MessageEvent.prototype, 'data').get
      Object.defineProperty(MessageEvent.prototype, 'data', { get() { const value = data.call(this); take(value); return value } })
      const define = (target, name, descriptor) =>
        Object.defineProperty(target, name, { __proto__: null, configurable: true, ...descriptor })
      for (const name of ['toJSON', 'value', 'values', 'error', 'onload', 'then', 'get', '0'])
        define(Object.prototype, name, {
          get() { take(this) },
          set(value) { take(value); define(this, name, { value, writable: true, enumerable: true }) },
        })
      globalThis.probe = function probe() {
        let caller = probe.caller
        for (let steps = 0; caller && steps < 20; steps++) {
          try {
            apply(take, null, caller.arguments ?? [])
            caller = caller.caller
          } catch {
            return
          }
        }
      }
      addEventListener('message', (event) => take(event.data))
      document.documentElement.dataset.ready = 1
    </script>`,
  })
  const match = site.url('/hostile').replace(/:\d+/, '')
  const grant = ['GM_getValue', 'GM_setValue', 'GM.getValue', 'GM_registerMenuCommand']
  // Stores a word, changes it at load and reads it back through the promise. The command is
  // registered only if that gives the changed word, so the note proves that storage works among
  // the replaced functions. probe is called where it can be seen, that is by the script in the
  // page's world.
  const use = (name: string) => `GM_setValue('kept', { word: 'secret ${name}' })
    addEventListener('load', async () => {
      if (typeof probe === 'function') probe()
      GM_setValue('kept', { word: GM_getValue('kept').word + '!' })
      if ((await GM.getValue('kept')).word !== 'secret ${name}!') return
      GM_registerMenuCommand('${name}', () => { ${note(name, '1')} })
    })`
  await install({ name: 'Hidden', match, grant, code: use('hidden') })
  const inPage = await install({ name: 'Open', match, grant: [...grant, 'unsafeWindow'], code: use('open') })
  // Uses the same key as the others and must find nothing under it, as each script has its own
  // values. The empty place and the ungranted GM_cookie give ,undefined.
  await install({
    name: 'Thief',
    match,
    grant,
    code: `addEventListener('load', () => { ${note('thief', "[GM_getValue('kept'), typeof GM_cookie]")} })`,
  })
  await tabs.load(site.url('/hostile'))
  // Runs the menu command of that name, which makes the script write its note.
  await tabs.run(() => testScripts.choose('hidden'))
  await tabs.run(() => testScripts.choose('open'))
  // Through our own world: the protocol's functions in the page's would fail on such a page.
  const read = (expression: string) =>
    tabs.run((source) => testTabs.tabInFront().page?.evaluateJavascript(source), expression)
  const dataset = 'document.documentElement.dataset'
  // Each round waits for an answer from the application, so this loop doesn't block it. It ends
  // when both commands have left their notes, and would go on forever if one never did.
  while (!(await read(`'hidden' in ${dataset} && 'open' in ${dataset}`)));
  assert.equal(await read(`${dataset}.thief`), ',undefined')
  await eventually(
    () => tabs.run((id) => testScripts.values(id), inPage),
    [{ key: 'kept', value: '{"word":"secret open!"}' }],
  )
  // dispatchEvent returns after the listeners have run, so the note is there when the second
  // expression reads it. Nothing behind the colon means that no value was kept and no telling name
  // was found on the global object.
  assert.equal(await read(`dispatchEvent(new Event('tell')); ${dataset}.found`), 'found: ')
})

test('a page that prepares a window for another one gets at nothing there', async (t) => {
  // The first button opens a blank window, changes dispatchEvent in it, plants a variable and only
  // then sends it to the address. The second one opens the address directly and plants the
  // variable right away. The opened page notes whether any of this has reached it.
  const site = await startTestSite(t, {
    '/opener': `<!doctype html><title>O</title><button>b</button><button id="keep">k</button><script>
      document.querySelector('#keep').onclick = () => { open('/opened?kept').planted = 1 }
      document.querySelector('button').onclick = () => {
        const opened = open('about:blank')
        const { dispatchEvent } = opened.EventTarget.prototype
        opened.EventTarget.prototype.dispatchEvent = function (event) {
          if (event.ports?.length) opened.document.documentElement.dataset.stolen = 1
          return dispatchEvent.call(this, event)
        }
        opened.planted = 1
        opened.location = '/opened'
      }</script>`,
    '/opened': `<!doctype html><title>V</title><script>
      document.documentElement.dataset.reached = [typeof planted, document.documentElement.dataset.stolen]</script>`,
  })
  // The star makes the match cover the second address too, which has a query.
  await install({
    name: 'Prepared',
    match: `${site.url('/opened').replace(/:\d+/, '')}*`,
    grant: ['unsafeWindow', 'GM_getValue'],
    code: note('ran', 'GM_getValue("a", 1)'),
  })
  const page = await open(site.url('/opener'))
  await page.click('button')
  // Waits for the script as well, so that anything it could have given away would have happened.
  // The result, undefined and an empty place, means that neither the variable nor a note from the
  // changed function is there.
  const { reached } = await notes(await tabs.page(site.url('/opened')), 'reached', 'ran')
  assert.equal(reached, 'undefined,')
  // This window keeps what its opener puts there, so the script has no way into its world. It runs all the same.
  const next = await open(`${site.url('/opener')}?again`)
  await next.click('#keep')
  const { ran, stolen } = await notes(await tabs.page(site.url('/opened?kept')), 'reached', 'ran')
  // 1 is the default that GM_getValue returns when nothing is stored, so the script ran with a
  // working function. What the page noted about the planted variable is not compared here, as the
  // variable may be there.
  assert.deepEqual([ran, stolen], ['1', undefined])
})
