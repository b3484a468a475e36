import assert from 'node:assert/strict'
import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { after, test } from 'node:test'
import type { PageLoadFailure } from '../app/browser/tabs/load_failure.ts'
import { buildTestWindow } from './build_test_window.ts'
import { eventually } from './eventually.ts'
import type { TestLifecycle } from './page_lifecycle_window.ts'
import { playingPage, playsOn } from './playing_page.ts'
import type { TestTabs } from './tabs_window.ts'
import { element } from './test_browser.ts'
import { startTestSite } from './test_site.ts'
import { form, TimedWindow, whatIsThere } from './timed_window.ts'

declare const testTabs: TestTabs
declare const testLifecycle: TestLifecycle

const folder = await buildTestWindow('tests/page_lifecycle_window.ts')
after(() => rmSync(folder, { recursive: true }))

const shared = await TimedWindow.open({ after }, folder)

test('while memory is short the tabs left longest ago sleep first, a basket last and typed text never', async (t) => {
  const site = await startTestSite(t, {
    '/page': (request, response) =>
      void response.writeHead(200, { 'content-type': 'text/html' }).end(`${form}${request.url}`),
  })
  const urls = Array.from({ length: 12 }, (_, index) => site.url(`/page?${index}`))
  const [first = '', second = '', third = ''] = urls
  const tabs: string[] = []
  for (const url of urls) {
    tabs.push(await shared.openTab(url))
    if (url === first) await (await shared.page(url)).evaluate(() => scrollTo(0, 2000))
    if (url === second) await shared.type(url, 'half a sen')
    if (url === third) await shared.work(url)
  }
  const sleeping = () =>
    shared.run((ids) => ids.filter((id) => testTabs.findTab(id)?.state.executionPhase === 'sleeping'), tabs)

  shared.sayMemoryIsShort()
  await eventually(sleeping, tabs.slice(0, 1))
  shared.sayMemoryIsShort()
  await eventually(sleeping, [...tabs.slice(0, 1), ...tabs.slice(3, 4)])
  const idle = [...tabs.slice(0, 1), ...tabs.slice(3, -1)]
  while ((await sleeping()).length < idle.length) {
    shared.sayMemoryIsShort()
    await new Promise((resolve) => setTimeout(resolve, 20))
  }
  assert.deepEqual(await sleeping(), idle)
  shared.sayMemoryIsShort()
  await eventually(sleeping, [...tabs.slice(0, 1), ...tabs.slice(2, -1)])

  await shared.showTab(tabs[0] as string)
  const page = await shared.page(first)
  await eventually(() => whatIsThere(page), [2000, ''])
  await shared.showTab(tabs[1] as string)
  const typed = await shared.page(second)
  await eventually(() => whatIsThere(typed), [0, 'half a sen'])
})

test('a page behind others stands still, then its tab sleeps and comes back where it was', async (t) => {
  const site = await startTestSite(t, { '/read': form, '/write': form, '/buy': form, '/front': 'front' })
  const buy = await shared.openTab(site.url('/buy'))
  await shared.work(site.url('/buy'))
  const read = await shared.openTab(site.url('/read'))
  await (await shared.page(site.url('/read'))).evaluate(() => scrollTo(0, 1500))
  const write = await shared.openTab(site.url('/write'))
  await shared.type(site.url('/write'), 'half a sen')
  const front = await shared.openTab(site.url('/front'))
  await shared.untilPhases({ [read]: 'hidden', [write]: 'hidden' })
  await shared.pass(30)
  await shared.untilPhases({ [read]: 'frozen', [write]: 'hidden' })

  await shared.pass(869)
  await shared.untilPhases({ [read]: 'frozen', [write]: 'frozen' })
  await shared.pass(1)
  await shared.untilPhases({ [read]: 'sleeping', [write]: 'frozen', [buy]: 'frozen', [front]: 'active' })

  await shared.showTab(read)
  const page = await shared.page(site.url('/read'))
  await eventually(() => whatIsThere(page), [1500, ''])
})

test('a video that stood still with its page plays on when the page is in front again', async (t) => {
  const site = await startTestSite(t, { '/playing': playingPage().answer, '/front': 'front' })
  const playing = await shared.openTab(site.url('/playing'))
  const page = await shared.page(site.url('/playing'))
  await playsOn(page)
  await shared.openTab(site.url('/front'))
  await shared.pass(30)
  await shared.untilPhases({ [playing]: 'frozen' })
  await shared.showTab(playing)
  await playsOn(page)
})

test('music that stood still with its page plays on, also from a player that is in no document', async (t) => {
  const site = await startTestSite(t, {
    '/music': `<button onclick="
      const samples = 'RIFF\\x24\\x7d\\0\\0WAVEfmt \\x10\\0\\0\\0\\x01\\0\\x01\\0\\x40\\x1f\\0\\0\\x40\\x1f\\0\\0\\x01\\0\\x08\\0data\\0\\x7d\\0\\0'
      this.music = new Audio('data:audio/wav;base64,' + btoa(samples + 'aaaa\\xa0\\xa0\\xa0\\xa0'.repeat(4000)))
      this.music.loop = true
      this.music.play()">play</button>`,
    '/front': 'front',
  })
  const music = await shared.openTab(site.url('/music'))
  const page = await shared.page(site.url('/music'))
  await page.click('button')
  await eventually(
    () =>
      shared.run(async () => (await testTabs.tabInFront().page?.activity.readExecutionActivity())?.playing),
    true,
  )
  await shared.openTab(site.url('/front'))
  await shared.pass(120)
  await shared.untilPhases({ [music]: 'frozen' })
  await eventually(() => page.evaluate('document.querySelector("button").music.paused'), true)
  await shared.showTab(music)
  await eventually(() => page.evaluate('document.querySelector("button").music.paused'), false)
})

test('a page that was busy when it was left sleeps too and comes back where it was', async (t) => {
  const held = Promise.withResolvers<ServerResponse>()
  const site = await startTestSite(t, {
    '/busy': form,
    '/hold': (_, response) => held.resolve(response),
    '/front': 'front',
  })
  const busy = await shared.openTab(site.url('/busy'))
  const isFree = (await shared.page(site.url('/busy'))).evaluate(() => {
    scrollTo(0, 1500)
    const request = new XMLHttpRequest()
    request.open('GET', '/hold', false)
    request.send()
  })
  const answer = await held.promise
  // Pages of one site would wait for each other.
  await shared.openTab(site.url('/front').replace('127.0.0.1', 'localhost'))
  await shared.pass(30)
  await shared.untilPhases({ [busy]: 'frozen' })
  answer.end()
  await isFree
  await shared.pass(870)
  await shared.untilPhases({ [busy]: 'sleeping' })
  await shared.showTab(busy)
  const page = await shared.page(site.url('/busy'))
  // Its place changes size while it can't answer, and that may cost it a pixel.
  await eventually(() => whatIsThere(page), /^(1499|1500),$/)
})

test('what was typed right before a page became busy is stored when it is free again', async (t) => {
  const held = Promise.withResolvers<ServerResponse>()
  const site = await startTestSite(t, { '/': form, '/hold': (_, response) => held.resolve(response) })
  const tab = await shared.openTab(site.url('/'))
  await shared.type(site.url('/'), 'half a sen')
  void (await shared.page(site.url('/'))).evaluate(() => {
    const request = new XMLHttpRequest()
    request.open('GET', '/hold', false)
    request.send()
  })
  const answer = await held.promise
  await shared.pass(1)
  // Longer than the window waits for a page.
  await new Promise((resolve) => setTimeout(resolve, 2500))
  answer.end()
  await shared.untilStored(tab, 'half a sen')
})

test('who is signed in in a private tab stays so while it sleeps, until the last one closes', async (t) => {
  const site = await startTestSite(t, { '/': 'private', '/front': 'front' })
  const cookieOf = async () => (await shared.page(site.url('/'))).evaluate(() => document.cookie)
  const privateWindow = await shared.windowId('private')
  const tab = await shared.openTab(site.url('/'), privateWindow)
  await (await shared.page(site.url('/'))).evaluate(() => cookieStore.set('session', 'mine'))
  const front = await shared.openTab(site.url('/front'), await shared.windowId('normal'))
  await shared.pass(900)
  await shared.untilPhases({ [tab]: 'sleeping', [front]: 'active' })
  await shared.showTab(tab)
  assert.equal(await cookieOf(), 'session=mine')

  await shared.run((id) => testTabs.closeTab(id), tab)
  await shared.openTab(site.url('/'), privateWindow)
  assert.equal(await cookieOf(), '')
  await shared.showTab(front)
})

test('a crashed page says so and comes back on reload; one that the system has ended comes back by itself', async (t) => {
  let otherLoads = 0
  const site = await startTestSite(t, { '/': form, '/beside': form })
  const otherSite = await startTestSite(t, {
    '/': (_, response) => {
      otherLoads++
      response.writeHead(200, { 'content-type': 'text/html' }).end(form)
    },
  })
  const otherUrl = otherSite.url('/').replace('127.0.0.1', 'localhost')
  const beside = await shared.openTab(site.url('/beside'))
  const others = await shared.renderers()
  const other = await shared.openTab(otherUrl)
  const tab = await shared.openTab(site.url('/'))
  await shared.pass(30)
  await shared.type(site.url('/'), 'half a sen')
  await shared.untilStored(tab, 'half a sen')

  await shared.run(() => void testTabs.tabInFront().page?.terminate())
  // Also those of its site, which may live in the same process.
  await shared.untilPhases({ [beside]: 'frozen', [tab]: 'crashed', [other]: 'frozen' })
  const error = await shared.run(() => {
    const { message, endedBy } = testTabs.tabInFront().state.error as PageLoadFailure
    return { message, endedBy }
  })
  assert.deepEqual(error, {
    message: `The page renderer stopped. Reload to try again. (${site.url('/')})`,
    endedBy: 'person',
  })
  await shared.run(() => testTabs.tabInFront().navigation.reload())
  await shared.untilLoaded(tab)
  const page = await shared.page(site.url('/'))
  await eventually(() => whatIsThere(page), [0, 'half a sen'])

  await shared.showTab(other)
  assert.equal(otherLoads, 1)
  await shared.killRenderersExcept(others)
  await eventually(async () => otherLoads, 2)
  await shared.untilPhases({ [other]: 'active' })
  await shared.killRenderersExcept(others)
  await shared.untilPhases({ [other]: 'crashed' })
})

test('a page that hangs is ended even while another is asked for in its place, which then opens', async (t) => {
  const hangs = Promise.withResolvers<void>()
  const site = await startTestSite(t, {
    '/': `<script>
      const request = new XMLHttpRequest()
      request.open('GET', '/never', false)
      onload = () => setTimeout(() => request.send(), 100)</script>`,
    '/never': () => hangs.resolve(),
    '/next': 'next',
  })
  await shared.openTab(site.url('/'))
  await hangs.promise
  await shared.run((url) => void testTabs.tabInFront().navigation.load({ url }), site.url('/next'))
  await shared.run(() => testTabs.tabInFront().page?.terminate())
  await shared.until(site.url('/next'))
})

test('a page that never stops computing gives way to the one that is asked for', async (t) => {
  const site = await startTestSite(t, { '/': 'computes', '/next': 'next' })
  // Other tabs of its site could be the ones that compute.
  const url = site.url('/').replace('127.0.0.1', 'localhost')
  await shared.openTab(url)
  void (await shared.page(url)).evaluate('for (;;);').catch(() => {})
  await shared.load(site.url('/next'))
})

test('Back and Forward leave a page that never stops computing, ended by itself or by the person', async (t) => {
  const site = await startTestSite(t, {
    '/': 'first',
    '/busy': 'busy',
    '/last': 'last',
    '/never': () => {},
  })
  const url = (path: string) => site.url(path).replace('127.0.0.1', 'localhost')
  const addresses = ['/', '/busy', '/busy#here', '/last'].map(url)
  const standsAt = (index: number) =>
    eventually(
      () =>
        shared.run(() => {
          const { state, page } = testTabs.tabInFront()
          const { entries, currentIndex } = state.history
          const places = [testTabs.effectiveUrl(state), page?.getUrl()]
          return [entries.map((entry) => entry.url), currentIndex, state.isLoading, ...places]
        }),
      [addresses, index, false, addresses[index], addresses[index]],
    )
  const go = (steps: 1 | -1) => shared.run((by) => testTabs.tabInFront().navigation.go(by), steps)
  const startComputing = async (index: number, script = 'for (;;);') => {
    await shared.run((at) => testTabs.tabInFront().navigation.goToEntry(at), index)
    await standsAt(index)
    const page = await shared.page(addresses[index] ?? '')
    return { ended: page.evaluate(script).catch(() => 'ended by others') }
  }
  await shared.openTab(url('/'))
  for (const path of ['/busy', '/busy#here', '/last']) await shared.load(url(path))
  await standsAt(3)

  await startComputing(2)
  await go(1)
  await standsAt(3)
  await startComputing(1)
  await go(-1)
  await standsAt(0)

  const { ended } = await startComputing(
    2,
    'for (const end = Date.now() + 1500; Date.now() < end; ); "ended by itself"',
  )
  await go(-1)
  assert.equal(await ended, 'ended by itself', 'a step within the page leaves nothing')
  await standsAt(1)

  // Nothing but the end of its process ends this.
  await startComputing(
    1,
    'const request = new XMLHttpRequest(); request.open("GET", "/never", false); request.send()',
  )
  await go(-1)
  await shared.browser.window.locator('[data-testid="browser-hung-page-end"]').click()
  await standsAt(0)
})

test('nobody is kept by a page that does nothing but ask', async (t) => {
  const site = await startTestSite(t, { '/': 'asks', '/next': 'next' })
  await shared.openTab(site.url('/'))
  const page = await shared.page(site.url('/'))
  void page.evaluate('for (;;) alert("Stay!")').catch(() => {})
  await element(shared.browser.window, 'browser-web-alert-dialog')
  await shared.run((url) => void testTabs.tabInFront().navigation.load({ url }), site.url('/next'))
  // Its script may end before the person has to end it.
  await eventually(async () => {
    await (await shared.browser.window.$('[data-testid="browser-hung-page-end"]'))?.click()
    return shared.run(() => testTabs.tabInFront().page?.getUrl())
  }, site.url('/next'))
  await shared.until(site.url('/next'))
})

test('sound that may play and work under way keep a page running behind others', async (t) => {
  const player = `<button onclick="
      this.context = new AudioContext()
      const tone = this.context.createOscillator()
      tone.connect(this.context.destination)
      tone.start()">play</button>`
  const site = await startTestSite(t, {
    '/sound': player,
    '/muted': player,
    '/work': 'work',
    '/front': 'front',
  })
  await shared.run(() => testLifecycle.savePreference('backgroundAudioAllowed', true))
  const idle = await shared.openTab(site.url('/front'))
  const play = async (path: string) => {
    const tabId = await shared.openTab(site.url(path))
    const page = await shared.page(site.url(path))
    await shared.work(site.url(path), 'button')
    await eventually(
      () =>
        shared.run(async () => (await testTabs.tabInFront().page?.activity.readExecutionActivity())?.playing),
      true,
    )
    return [tabId, page] as const
  }
  const [muted] = await play('/muted')
  await shared.run((id) => testTabs.findTab(id)?.update({ mutedBy: 'an extension' }), muted)
  const [sound, soundPage] = await play('/sound')
  const work = await shared.openTab(site.url('/work'))
  await shared.run((id) => {
    const tab = testTabs.findTab(id)
    if (tab) Object.assign(globalThis, { endWork: testLifecycle.holdPage(tab, 'page-operation') })
  }, work)
  await shared.openTab(site.url('/front'))
  await shared.pass(120)
  await shared.untilPhases({ [sound]: 'protected', [work]: 'hidden' })
  await shared.pass(3600)
  await shared.untilPhases({
    [idle]: 'sleeping',
    [muted]: 'protected',
    [sound]: 'protected',
    [work]: 'hidden',
  })

  await shared.run(() => (globalThis as unknown as { endWork(): void }).endWork())
  await soundPage.evaluate('document.querySelector("button").context.close()')
  await eventually(async () => {
    await shared.pass(900)
    return shared.run((ids) => ids.map((id) => testTabs.findTab(id)?.state.executionPhase), [sound, work])
  }, ['frozen', 'sleeping'])
})

test('a form is as it was left after another site, whichever way led there and back', async (t) => {
  let askedBy: unknown
  const alone = { 'content-type': 'text/html', 'cross-origin-opener-policy': 'same-origin' }
  const site = await startTestSite(t, {
    '/form': `${form}<a>strict</a><button onclick="window.open('/window')"></button><iframe src="/window">`,
    '/elsewhere': ({ headers }, response) => {
      askedBy ??= headers['sec-fetch-user']
      response.writeHead(200, { 'content-type': 'text/html' }).end(form)
    },
    '/window': 'window',
    '/alone': (_, response) => response.writeHead(200, alone).end('alone'),
  })
  const write = async (url: string, text: string) => {
    await shared.type(url, text)
    await (await shared.page(url)).evaluate(() => {
      history.replaceState('of the page', '')
      scrollTo(0, 900)
    })
  }
  const go = async (steps: -1 | 1, url: string) => {
    await shared.run((direction) => testTabs.tabInFront().navigation.go(direction), steps)
    await shared.until(url)
    const page = await shared.page(url)
    return [...(await whatIsThere(page)), await page.evaluate(() => history.state)]
  }
  const [here, elsewhere] = [site.url('/form'), site.url('/elsewhere').replace('127.0.0.1', 'localhost')]
  await shared.openTab(here)
  await write(here, 'Harbour')
  await shared.load(elsewhere)
  assert.equal(askedBy, '?1')
  await write(elsewhere, 'Ada')
  assert.deepEqual(await go(-1, here), [900, 'Harbour', 'of the page'])
  assert.deepEqual(await go(1, elsewhere), [900, 'Ada', 'of the page'])

  // Such a site wants nothing to do with others, and the engine forgets with them what they held.
  const strict = elsewhere.replace('elsewhere', 'alone')
  await go(-1, here)
  const page = await shared.page(here)
  await page.evaluate((url) => {
    const link = document.querySelector('a') as HTMLAnchorElement
    link.href = url
    link.click()
  }, strict)
  await shared.until(strict)
  await go(-1, here)
  await eventually(() => whatIsThere(page), [900, 'Harbour'])

  // What is entered there is no business of the page that has opened the window.
  await page.click('button')
  await shared.until(site.url('/window'))
  await shared.load(elsewhere)
  assert.equal(await (await shared.page(elsewhere)).evaluate(() => window.opener), null)
})

test('after Back there is also what the engine leaves out of a form, sent or not, unless the page has emptied it', async (t) => {
  let isDown = true
  const site = await startTestSite(t, {
    '/report': `<a href="/elsewhere">elsewhere</a><form method="post" action="/sent"><input name="title">
      <input name="day" readonly onclick="value = 'picked'"><input name="card" autocomplete="off">
      <input name="own" autocomplete="off" oninput="ariaExpanded = true" onblur="ariaExpanded = false">
      <input name="otp" autocomplete="off">
      <button type="button" onclick="form.submit()">send</button>
      <div contenteditable>&nbsp;</div></form><textarea id="chat" autocomplete="off"></textarea><script>
      document.body.append(Object.assign(document.createElement('input'), { id: 'made' }))
      onpageshow = () => {
        if (localStorage.isStrict) document.forms[0].reset()
        setTimeout(() => document.body.append(Object.assign(document.createElement('textarea'), { id: 'late' })), 300)
      }</script>`,
    '/chat': `<a href="/elsewhere">elsewhere</a><script>
      onload = () => setTimeout(() => document.body.append(document.createElement('textarea')), 100)</script>`,
    '/elsewhere': 'elsewhere',
    '/sent': ({ socket }, response) => void (isDown ? socket.destroy() : response.end('sent')),
  })
  const url = site.url('/report')
  const tab = await shared.openTab(url)
  const page = await shared.page(url)
  const fields = ['[name=title]', '[name=day]', '[name=own]', 'div', '#chat', '#made', '#late']
  const written = () =>
    page.evaluate(
      (selectors) =>
        selectors.map((selector) => {
          const field = document.querySelector<HTMLElement>(selector)
          return (
            field instanceof HTMLDivElement ? field.textContent : (field as HTMLInputElement)?.value
          )?.trim()
        }),
      fields,
    )
  const leaveAndComeBack = async (pressed: 'a' | 'button', wayOut: string, url = site.url('/report')) => {
    // Before the page is a step of the history, nobody could come back to it.
    await shared.run(
      (address) =>
        testTabs.until(() => {
          const { entries, currentIndex = -1 } = testTabs.tabInFront().state.history
          return entries[currentIndex]?.url === address
        }),
      url,
    )
    await page.click(pressed)
    await shared.until(site.url(wayOut))
    await shared.run(() => testTabs.tabInFront().navigation.go(-1))
    await shared.until(url)
  }
  await page.waitForSelector('#late')
  await shared.focusPage()
  for (const field of fields) {
    await page.click(field)
    if (field !== '[name=day]') await page.keyboard.type(`in ${field}`)
  }
  const all = await written()
  const expected = [
    'in [name=title]',
    'picked',
    'in [name=own]',
    'in div',
    'in #chat',
    'in #made',
    'in #late',
  ]
  assert.deepEqual(all, expected)
  await shared.untilStored(tab, 'in #chat')
  await leaveAndComeBack('a', '/elsewhere')
  await eventually(written, all)

  for (const isReached of [false, true]) {
    isDown = !isReached
    await page.type('[name=card]', '4111 1111 1111 1111')
    await page.type('[name=otp]', '123456')
    const presses = isReached ? 2 : 1
    await page.$eval(
      'button',
      (button, count) => {
        button.onclick = () => {
          for (let press = 0; press < count; press++) button.form?.requestSubmit()
        }
      },
      presses,
    )
    await leaveAndComeBack('button', '/sent')
    // An error has had the keyboard, for which an editor with a text of the page's waits.
    await page.click('#chat')
    await eventually(written, all)
    const secrets = await page.$$eval('input[name=card], input[name=otp]', (found) =>
      found.map(({ value }) => value),
    )
    assert.deepEqual(secrets, ['', ''])
    // Its suggestions would lie over the page.
    await eventually(() => page.$eval('[name=own]', ({ ariaExpanded }) => ariaExpanded), 'false')
  }

  await page.evaluate(() => {
    localStorage.isStrict = 'yes'
  })
  await leaveAndComeBack('a', '/elsewhere')
  await eventually(written, ['', '', '', '', ...all.slice(4)])

  await shared.run(() => testTabs.tabInFront().navigation.reload())
  await page.waitForSelector('#late')
  await shared.untilLoaded(tab)
  assert.equal((await written()).at(-1), '')

  const chat = site.url('/chat')
  await shared.load(chat)
  await page.waitForSelector('textarea')
  await page.type('textarea', 'a message')
  await leaveAndComeBack('a', '/elsewhere', chat)
  const message = () => page.evaluate(() => document.querySelector('textarea')?.value)
  await eventually(message, 'a message')
  await shared.untilStored(tab, 'a message')
  // It has been taken, which the page says only by emptying its field.
  await page.evaluate(() => {
    const [field] = document.getElementsByTagName('textarea')
    if (field) field.value = ''
  })
  await leaveAndComeBack('a', '/elsewhere', chat)
  await page.waitForSelector('textarea')
  await page.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))))
  assert.equal(await message(), '')
})

/**
 * Only its script knows what is in its fields, and draws most of them anew with each event. One it sets back at first, and
 * of one it takes for its own what it finds there.
 */
const knownForm = `<a href="/elsewhere">elsewhere</a><input name="phone"><input id="late">
  <form action="/search"><input name="query" oninput="this.ariaExpanded = true"></form>
  <select name="kind"><option>Bug<option>Feature</select>
  <select name="town" tabindex="-1"></select><button>Find a town</button><main></main><script>
  var known = { address: '', title: '', phone: '', kind: 'Bug', town: '', late: '' }
  const [phone, late, , kind, town] = document.querySelectorAll('input, select')
  town.onchange = () => { known.town = town.selectedOptions[0].label }
  document.querySelector('button').onclick = () => {
    town.add(new Option('Oslo', 'NO-03', false, true))
    town.onchange()
  }
  phone.oninput = () => { known.phone = phone.value }
  kind.onchange = () => {
    known.kind = kind.value
    document.title = [kind.value, performance.getEntriesByType('navigation')[0].type]
  }
  onload = () => setTimeout(() => {
    kind.value = 'Bug'
    let seen = late.value
    late.oninput = () => {
      if (late.value !== seen) known.late = seen = late.value
    }
  })
  const form = document.createElement('form')
  form.innerHTML = \`<textarea name="address"></textarea>
    <input type="radio" name="title" value="Ms"><input type="radio" name="title" value="Mr">\`
  const [address, ...titles] = form.elements
  const draw = () => {
    address.value = known.address
    for (const title of titles) title.checked = title.value === known.title
  }
  address.oninput = () => { known.address = address.value }
  for (const title of titles) title.onclick = () => { known.title = title.value }
  for (const type of ['focusin', 'input', 'click']) form.addEventListener(type, draw)
  document.querySelector('main').append(form)</script>`

test('after Back, the scripts of a page know what is in its fields', async (t) => {
  const site = await startTestSite(t, { '/known': knownForm, '/elsewhere': 'elsewhere' })
  const url = site.url('/known')
  const tab = await shared.openTab(url)
  const page = await shared.page(url)
  const known = () => page.evaluate('known')
  await shared.focusPage()
  await page.waitForFunction('late.oninput')
  await page.type('#late', 'Ann')
  await page.type('[name=phone]', '12_')
  await page.type('[name=query]', 'piers')
  await page.focus('select')
  await page.keyboard.press('ArrowDown')
  await page.type('textarea', 'Pier 7')
  await page.click('[value=Mr]')
  await page.click('button')
  const all = { address: 'Pier 7', title: 'Mr', phone: '12_', kind: 'Feature', town: 'Oslo', late: 'Ann' }
  assert.deepEqual(await known(), all)
  await shared.untilStored(tab, 'Oslo')
  await shared.load(site.url('/elsewhere'))
  await shared.run(() => testTabs.tabInFront().navigation.go(-1))
  await shared.until(url)
  // Whoever looks into the page counts as a person who acts there.
  await shared.run(() =>
    testTabs.until(() => {
      const { entries, currentIndex = -1 } = testTabs.tabInFront().state.history
      return entries[currentIndex]?.title === 'Feature,back_forward'
    }),
  )
  await eventually(known, { ...all, late: '' })
  const search = await page.$eval('input[name=query]', ({ value, ariaExpanded }) => [value, ariaExpanded])
  assert.deepEqual(search, ['piers', null])
  await shared.focusPage()
  await page.type('textarea', ', Oslo')
  await eventually(known, { ...all, address: 'Pier 7, Oslo' })
})

/** Draws the fields of one step after the other. None has a name. */
const stepsForm = `<main></main><script>
  const main = document.querySelector('main')
  const show = (...labels) => {
    main.innerHTML = \`<label>\${labels[0]} <textarea></textarea></label>
      <label>\${labels[1]} <input type="checkbox"></label><button>Next</button>\`
    main.querySelector('button').onclick = () => show('Why?', 'I agree')
  }
  show('Address', 'Abroad')</script>`

/** A new one stands above the others each time. */
const guestList = `<ul></ul><script>
  localStorage.guests = Number(localStorage.guests ?? 0) + 1
  for (let guest = localStorage.guests; guest > 0; guest--)
    document.querySelector('ul').innerHTML += '<li>Guest ' + guest + ' <input></li>'</script>`

test('after Back, no text stands in another field than the one it was typed in', async (t) => {
  const site = await startTestSite(t, {
    '/steps': stepsForm,
    '/guests': guestList,
    '/elsewhere': 'elsewhere',
  })
  const url = site.url('/steps')
  const tab = await shared.openTab(url)
  const page = await shared.page(url)
  const fields = () =>
    page.evaluate(() => [
      document.querySelector('label')?.firstChild?.textContent?.trim(),
      document.querySelector('textarea')?.value,
      document.querySelector('input')?.checked,
    ])
  await shared.focusPage()
  await page.click('button')
  await page.type('textarea', 'To learn')
  await page.click('input')
  await shared.untilStored(tab, 'To learn')
  await shared.load(site.url('/elsewhere'))
  await shared.run(() => testTabs.tabInFront().navigation.go(-1))
  await shared.until(url)
  await eventually(fields, ['Address', '', false])
  await shared.focusPage()
  await page.click('button')
  await eventually(fields, ['Why?', 'To learn', true])

  const listUrl = site.url('/guests')
  const listTab = await shared.openTab(listUrl)
  const list = await shared.page(listUrl)
  await shared.type(listUrl, 'Ann')
  await shared.untilStored(listTab, 'Ann')
  await shared.load(site.url('/elsewhere'))
  await shared.run(() => testTabs.tabInFront().navigation.go(-1))
  await shared.until(listUrl)
  await eventually(() => list.$$eval('input', (guests) => guests.map(({ value }) => value)), ['', 'Ann'])
})

const order = `<form><table>${'<tr><td><input name="count"><td><input name="price"><td>0.00<td><input name="note" autocomplete="off">'.repeat(3)}</table></form><script>
  const calculate = () => {
    for (const { cells } of document.querySelectorAll('tr')) {
      const [count, price] = [...cells].map((cell) => cell.firstChild.value)
      if (count && price) cells[2].textContent = (count * price).toFixed(2)
    }
  }
  document.forms[0].oninput = calculate</script>`

test('after Back, the rows of an order are as they were, also where the page has calculated them before anybody asks', async (t) => {
  const site = await startTestSite(t, {
    '/order': order,
    '/calculated': `${order}<script>onpageshow = calculate</script>`,
    '/elsewhere': 'elsewhere',
  })
  for (const url of [site.url('/order'), site.url('/calculated')]) {
    const tab = await shared.openTab(url)
    const page = await shared.page(url)
    const values = () => page.$$eval('input', (fields) => fields.map(({ value }) => value).join())
    await shared.focusPage()
    await page.type('tr:nth-child(2) [name=count]', '40')
    await page.type('tr:nth-child(2) [name=price]', '68')
    await page.type('tr:nth-child(2) [name=note]', 'soon')
    await page.type('tr:nth-child(3) [name=note]', 'late')
    await shared.untilStored(tab, 'late')
    await shared.load(site.url('/elsewhere'))
    await shared.run(() => testTabs.tabInFront().navigation.go(-1))
    await shared.until(url)
    await eventually(values, ',,,40,68,soon,,,late')
    await shared.pass(1)
    assert.equal(await values(), ',,,40,68,soon,,,late')
  }
})

test('what was typed is there after Back in a page that then fetches itself anew, until the person does so', async (t) => {
  const site = await startTestSite(t, {
    '/draft': `<script>
      const { type } = performance.getEntriesByType('navigation')[0]
      if (type === 'back_forward') location.reload()
      document.title = type</script><textarea></textarea>`,
    '/elsewhere': 'elsewhere',
  })
  const url = site.url('/draft')
  const tab = await shared.openTab(url)
  const page = await shared.page(url)
  await shared.focusPage()
  await page.type('textarea', 'Pier 7')
  await shared.untilStored(tab, 'Pier 7')
  await shared.load(site.url('/elsewhere'))
  await shared.run(() => testTabs.tabInFront().navigation.go(-1))
  const draft = () => page.evaluate(() => [document.title, document.querySelector('textarea')?.value])
  await eventually(draft, ['reload', 'Pier 7'])
  await shared.until(url)
  await Promise.all([page.waitForNavigation(), shared.run(() => testTabs.tabInFront().navigation.reload())])
  await shared.until(url)
  assert.deepEqual(await draft(), ['reload', ''])
})

test('behind others a file is sent, a talk goes on and a worker computes; what only waits for news stands still', async (t) => {
  const pieces: ServerResponse[] = []
  const worker = (code: string) =>
    `this.worker = new Worker('data:text/javascript,' + encodeURIComponent(\`${code}\`))`
  const site = await startTestSite(t, {
    '/send': `<button onclick="(async () => {
      const piece = { method: 'POST', body: new Uint8Array(100_000) }
      while ((await (await fetch('/piece', piece)).text()) !== 'enough');
    })()">send</button>`,
    '/piece': (request, response) => void request.resume().on('end', () => pieces.push(response)),
    '/compute': `<button onclick="${worker('setInterval(() => postMessage(Array(10_000).fill().map(String)), 10)')}">compute</button>`,
    '/talk': `<button onclick="new WebSocket('/socket')">talk</button>`,
    '/socket': ({ headers, socket }) => {
      const key = `${headers['sec-websocket-key']}258EAFA5-E914-47DA-95CA-C5AB0DC85B11`
      const answer = ['HTTP/1.1 101 Switching Protocols', 'Upgrade: websocket', 'Connection: Upgrade']
      answer.push(`Sec-WebSocket-Accept: ${createHash('sha1').update(key).digest('base64')}`, '', '')
      socket.write(answer.join('\r\n'))
      const word = setInterval(() => socket.write(Buffer.from([0x81, 1, 0x61])), 50)
      socket.on('close', () => clearInterval(word))
    },
    '/wait': `<button onclick="fetch('/news', { method: 'POST', body: 'any?' });
      ${worker('setInterval(() => postMessage(0), 250)')}">wait</button>`,
    '/news': () => {},
    '/front': 'front',
  })
  const start = async (path: string) => {
    const tab = await shared.openTab(site.url(path))
    await shared.work(site.url(path), 'button')
    return tab
  }
  const send = await start('/send')
  const talk = await start('/talk')
  const compute = await start('/compute')
  const wait = await start('/wait')
  await shared.openTab(site.url('/front').replace('127.0.0.1', 'localhost'))
  await shared.pass(60)
  const isAtWork = (tab: string) => shared.run((id) => testTabs.findTab(id)?.page?.activity.isAtWork(), tab)
  // The piece that is on its way by now is known to nobody.
  await eventually(async () => {
    const sent = pieces.length
    pieces.at(-1)?.end()
    await eventually(async () => pieces.length > sent, true)
    return isAtWork(send)
  }, true)
  await eventually(() => isAtWork(talk), true)
  await shared.pass(60)
  await shared.untilPhases({ [send]: 'hidden', [talk]: 'hidden', [compute]: 'hidden', [wait]: 'frozen' })

  pieces.at(-1)?.end('enough')
  await (await shared.page(site.url('/compute'))).evaluate(
    'document.querySelector("button").worker.terminate()',
  )
  await eventually(async () => {
    await shared.pass(30)
    return shared.run((ids) => ids.map((id) => testTabs.findTab(id)?.state.executionPhase), [send, compute])
  }, ['frozen', 'frozen'])
})

test('a page and the window that it has opened stay together until one of them closes', async (t) => {
  const site = await startTestSite(t, {
    '/': '<a href="/sign-in" target="_blank" rel="opener">sign in</a>',
    '/sign-in': 'sign in',
    '/idle': 'idle',
    '/front': 'front',
  })
  const idle = await shared.openTab(site.url('/idle'))
  const opener = await shared.openTab(site.url('/'))
  await (await shared.page(site.url('/'))).click('a')
  await shared.page(site.url('/sign-in'))
  const popup = await shared.run(async (id) => {
    await testTabs.until(() => testTabs.tabInFront().id !== id && !testTabs.tabInFront().state.isLoading)
    return testTabs.tabInFront().id
  }, opener)
  await shared.pass(900)
  await shared.untilPhases({ [idle]: 'sleeping', [opener]: 'hidden', [popup]: 'active' })
  await shared.showTab(idle)
  await shared.openTab(site.url('/front'))
  await shared.pass(900)
  await shared.untilPhases({ [idle]: 'sleeping', [opener]: 'frozen', [popup]: 'frozen' })
  await shared.run((id) => testTabs.closeTab(id), popup)
  await eventually(async () => {
    await shared.pass(30)
    return shared.run((id) => testTabs.findTab(id)?.state.executionPhase, opener)
  }, 'sleeping')
})

test('what a finger has marked stays so behind other tabs, but loses the handles that would lie over them', async (t) => {
  const site = await startTestSite(t, { '/': '<p>some words</p><input value="a text">', '/other': 'other' })
  const other = await shared.openTab(site.url('/other'))
  const tab = await shared.openTab(site.url('/'))
  const page = await shared.page(site.url('/'))
  const session = await page.createCDPSession()
  const changes = () => page.evaluate('changes.join(" ")')
  const leaveAndReturn = async () => {
    await shared.showTab(other)
    await shared.showTab(tab)
    await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))))
  }
  const touch = async () => {
    await session.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x: 200, y: 200 }] })
    await session.send('Input.dispatchTouchEvent', { type: 'touchCancel', touchPoints: [] })
    // The window has heard of it before it hears this answer.
    await shared.run(() => testTabs.tabInFront().page?.askPage('selectedText'))
  }
  await page.evaluate(async () => {
    getSelection()?.selectAllChildren(document.querySelector('p') as Element)
    await new Promise((resolve) => setTimeout(resolve))
    const changes: string[] = []
    document.addEventListener('selectionchange', () => changes.push(`${getSelection()}`))
    Object.assign(window, { changes })
  })
  await leaveAndReturn()
  assert.equal(await changes(), '')
  await touch()
  await leaveAndReturn()
  await eventually(changes, ' some words')

  await page.$eval('input', (field) => {
    field.focus()
    field.setSelectionRange(2, 6, 'backward')
  })
  await touch()
  await leaveAndReturn()
  const marked = () =>
    page.$eval('input', (field) => [field.selectionStart, field.selectionEnd, field.selectionDirection])
  await eventually(marked, [2, 6, 'backward'])
})

test('a page pulled down beyond its top is loaded anew, when the person wants that', async (t) => {
  let loads = 0
  const site = await startTestSite(t, {
    '/': (_, response) => {
      loads++
      if (loads < 3) response.writeHead(200, { 'content-type': 'text/html' }).end(form)
    },
    '/other': 'other',
  })
  await shared.openTab(site.url('/'))
  const page = await shared.page(site.url('/'))
  const isRingShown = () =>
    shared.run(() => {
      const ring = document.querySelector<HTMLElement>('[data-testid="pull-to-refresh"]')
      if (!ring) return false
      ring.style.pointerEvents = 'auto'
      const { x, y, width, height } = ring.getBoundingClientRect()
      return document.elementFromPoint(x + width / 2, y + height / 2) === ring
    })
  const session = await page.createCDPSession()
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: y === undefined ? [] : [{ x: 200, y }] })
  const pull = async (distance: number, showsRing: boolean) => {
    // A finger that rests first while the machine is busy presses long.
    await Promise.all([touch('touchStart', 100), touch('touchMove', 120)])
    for (let moved = 30; moved <= distance; moved += 10) {
      await touch('touchMove', 100 + moved)
      await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(resolve)))
    }
    await eventually(isRingShown, showsRing)
    await touch('touchEnd')
  }
  await pull(300, false)
  await shared.run(() => testLifecycle.savePreference('webviewPullToRefreshEnabled', true))
  await pull(80, true)
  await eventually(isRingShown, false)
  assert.equal(loads, 1)
  await pull(300, true)
  await eventually(async () => loads, 2)
  await eventually(isRingShown, false)

  await pull(300, true)
  await eventually(async () => loads, 3)
  assert.ok(await isRingShown())
  await shared.openTab(site.url('/other'))
  assert.ok(!(await isRingShown()), 'it belongs to the page that takes so long')
})

test('a page from a service worker gets its form too', async (t) => {
  const html = '<meta name="viewport" content="width=device-width">'
  const site = await startTestSite(t, {
    '/': html,
    '/worker.js': (_, response) =>
      response.writeHead(200, { 'content-type': 'text/javascript' }).end(`
        const headers = { 'content-type': 'text/html' }
        onactivate = (event) => event.waitUntil(clients.claim())
        onfetch = (event) => event.respondWith(new Response('${html}<title>worker</title>', { headers }))`),
  })
  await shared.openTab(site.url('/'))
  const page = await shared.page(site.url('/'))
  await page.evaluate(async () => {
    const isControlled = new Promise((resolve) =>
      navigator.serviceWorker.addEventListener('controllerchange', resolve),
    )
    await navigator.serviceWorker.register('/worker.js')
    await isControlled
  })
  const desktopSite = site.origin.replace('127.0.0.1', 'localhost')
  await shared.run((origin) => testLifecycle.wantDesktopSite(origin), desktopSite)
  await shared.load(`${desktopSite}/`)
  const titleAndKind = () =>
    page.evaluate(() => [document.title, navigator.userAgent.includes('Mobile') ? 'phone' : 'desktop'])
  await eventually(titleAndKind, ['', 'desktop'])
  await shared.load(site.url('/'))
  await eventually(titleAndKind, ['worker', 'phone'])
})

test('changed settings reach open pages, and a site gets the page that the person wants of it', async (t) => {
  const site = await startTestSite(t, {
    '/': '<meta name="viewport" content="width=device-width"><title>off</title><script>document.title = "on"</script>',
  })
  await shared.openTab(site.url('/'))
  const page = await shared.page(site.url('/'))
  const reload = () =>
    Promise.all([page.waitForNavigation(), shared.run(() => testTabs.tabInFront().navigation.reload())])
  const titleAndKind = async () => [
    await page.title(),
    await page.evaluate(() => (navigator.userAgent.includes('Mobile') ? 'phone' : 'desktop')),
  ]
  await eventually(titleAndKind, ['on', 'phone'])
  await shared.run((origin) => testLifecycle.wantDesktopSite(origin), site.origin)
  await reload()
  await eventually(titleAndKind, ['on', 'desktop'])

  const isDark = () => page.evaluate(() => matchMedia('(prefers-color-scheme: dark)').matches)
  assert.equal(await isDark(), false)
  await shared.run(() => testLifecycle.showThemeMode('dark'))
  await eventually(isDark, true)

  await shared.run(() => testLifecycle.savePreference('webviewJsEnabled', false))
  assert.deepEqual(await titleAndKind(), ['on', 'desktop'], 'the page that is there stays')
  await reload()
  await eventually(titleAndKind, ['off', 'desktop'])

  const width = await page.evaluate(() => innerWidth)
  const zoom = (change: 'larger' | 'smaller' | 'reset') =>
    shared.run(async (each) => {
      const view = testTabs.tabInFront().page
      if (view) await testLifecycle.changePageZoom(view, each)
      return view?.getSettings().pageZoom
    }, change)
  const zooms = []
  for (const change of ['larger', 'larger', 'smaller', 'reset', ...Array(6).fill('smaller')])
    zooms.push(await zoom(change))
  assert.deepEqual(zooms, [1.1, 1.2, 1.1, 1, 0.9, 0.8, 0.7, 0.6, 0.5, 0.5])
  await eventually(() => page.evaluate(() => innerWidth), width * 2)
})
