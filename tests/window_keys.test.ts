import assert from 'node:assert/strict'
import { readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { extensionId, listExtensionId } from '../host/reserved_keys/key_extension.ts'
import { buildTestWindow } from './build_test_window.ts'
import { eventually } from './eventually.ts'
import { pressKey } from './person_keys.ts'
import type { TestTabs } from './tabs_window.ts'
import { drawn, newProfile } from './test_browser.ts'
import { startTestSite } from './test_site.ts'
import { TabsWindow } from './test_tabs.ts'

declare const testTabs: TestTabs

const folder = await buildTestWindow('tests/tabs_window.ts')
after(() => rmSync(folder, { recursive: true }))

const shared = await TabsWindow.open({ after }, folder)

const press = (keys: string) => pressKey(shared.browser.window, keys)

/** Where only the engine hears the key: the window asks for the keyboard then, and a person's finger is still on it. */
const pressUnheard = (keys: string) =>
  pressKey(shared.browser.window, keys, () =>
    shared.run(() => testTabs.until(() => document.activeElement === document.body)),
  )

/** To the page in front. The one before it lets go of it first. */
const giveKeyboard = () =>
  shared.run(() => {
    const { page } = testTabs.tabInFront()
    page?.focus()
    return testTabs.until(() => page?.hasKeyboard === true)
  })

/** Opens a tab in front, whose page has the keyboard as soon as it is there. */
async function openTab(url: string): Promise<void> {
  await shared.run(async (address) => {
    const { windowId } = testTabs.tabInFront().state
    await testTabs.openTab({ windowId, url: address, focus: true })
    testTabs.tabInFront().page?.focus()
  }, url)
}

/** The addresses of the tabs, without their site; the one in front in brackets. */
async function tabsBecome(origin: string, expected: string): Promise<void> {
  await shared.run(
    (site, wanted) => testTabs.until(() => testTabs.summary()[0]?.replaceAll(site, '').endsWith(wanted)),
    origin,
    expected,
  )
}

/** Waits until the page has done it; the window is still the same then. */
async function titleBecomes(title: string): Promise<void> {
  await shared.run((wanted) => testTabs.until(() => testTabs.tabInFront().page?.getTitle() === wanted), title)
}

/** Writes itself anew and keeps all keys from whoever comes after it. */
const hostile = `<title>first</title><script>
  let count = Number(sessionStorage.count ?? 0) + 1
  sessionStorage.count = count
  onload = () => setTimeout(() => {
    document.open()
    for (const type of ['keydown', 'keypress', 'keyup']) {
      addEventListener(type, (event) => event.stopImmediatePropagation(), true)
    }
    document.write('<title>written ' + count + ' times</title>')
    document.close()
  })
</script>`

test('the keys of the browser mean the tab, also to a page that keeps them all, and never the window', async (t) => {
  const site = await startTestSite(t, { '/': 'page', '/hostile': hostile, '/never': () => {} })
  await shared.run(() => Object.assign(globalThis, { isSame: true }))
  await shared.load(site.url('/'))
  for (const close of ['Control+w', 'Control+F4']) {
    await openTab(site.url('/hostile'))
    await titleBecomes('written 1 times')
    await press('F5')
    await titleBecomes('written 2 times')
    await pressUnheard(close)
    await tabsBecome(site.origin, '[/]')
  }
  await openTab(site.url('/never'))
  await press('Control+w')
  await tabsBecome(site.origin, '[/]')

  const isLoading = (wanted: boolean) =>
    shared.run((value) => testTabs.until(() => testTabs.tabInFront().state.isLoading === value), wanted)
  await giveKeyboard()
  await (await shared.page(site.url('/'))).evaluate("location.href = '/never'")
  await isLoading(true)
  await press('Escape')
  await isLoading(false)
  assert.equal(await shared.run(() => 'isSame' in globalThis), true)
})

test('keys go through the tabs, unless the page has a use of its own for them', async (t) => {
  const site = await startTestSite(t, {
    '/1': `<script>onkeydown = (event) => {
      if (['2', 'T'].includes(event.key)) event.preventDefault(), document.title = 'mine: ' + event.key
    }</script>`,
    '/2': '2',
    '/3': '3',
  })
  await shared.load(site.url('/1'))
  for (const path of ['/2', '/3']) await openTab(site.url(path))
  const steps = [
    ['Control+1', '[/1] /2 /3'],
    ['Control+Tab', '/1 [/2] /3'],
    ['Control+PageDown', '/1 /2 [/3]'],
    ['Control+Tab', '[/1] /2 /3'],
    ['Control+Shift+Tab', '/1 /2 [/3]'],
    ['Control+2', '/1 [/2] /3'],
    ['Control+9', '/1 /2 [/3]'],
    ['Control+1', '[/1] /2 /3'],
  ] as const
  for (const [key, expected] of steps) {
    await press(key)
    await tabsBecome(site.origin, expected)
    await giveKeyboard()
  }
  for (const key of ['2', 'Shift+T']) {
    await press(`Control+${key}`)
    await titleBecomes(`mine: ${key.at(-1)}`)
  }
  await tabsBecome(site.origin, '[/1] /2 /3')
})

test('a key of the browser presses nothing in the page that has the same letter', async (t) => {
  const button = (key: string) => `<button accesskey="${key}" onclick="document.title += '${key}'"></button>`
  const site = await startTestSite(t, { '/': `<title>pressed:</title>${button('D')}${button('q')}` })
  await shared.load(site.url('/'))
  for (const pressed of ['q', 'qq']) {
    await shared.run(() => {
      const { page } = testTabs.tabInFront()
      page?.focus()
      return testTabs.until(() => page?.hasKeyboard === true)
    })
    await press('Alt+q')
    await titleBecomes(`pressed:${pressed}`)
    await press('Alt+d')
  }
})

test('whoever has pressed a button on a film still has the keys of the browser', async (t) => {
  const site = await startTestSite(t, {
    '/': 'page',
    '/film': `<body style="margin:0"><video controls style="width:400px;height:300px"></video><script>
      const drawing = document.createElement('canvas').getContext('2d')
      const film = document.querySelector('video')
      film.srcObject = drawing.canvas.captureStream()
      // While it plays, its buttons go after some seconds, and let go of the keyboard.
      film.onplay = () => { film.pause(), document.title = 'pressed' }
    </script>`,
  })
  await shared.load(site.url('/'))
  await openTab(site.url('/film'))
  const film = await shared.page(site.url('/film'))
  // Before that the engine drops every press.
  await drawn(film)
  await film.mouse.click(30, 265)
  await titleBecomes('pressed')
  // The browser looks for the button meanwhile.
  await eventually(async () => {
    await press('Control+1')
    return shared.run(() => testTabs.tabInFront().page?.getUrl())
  }, site.url('/'))
})

test('while a list of the page is open, the browser has its keys, and the one that closes the tab leaves the window', async (t) => {
  const site = await startTestSite(t, { '/': 'page', '/list': '<select><option>one<option>two</select>' })
  await shared.load(site.url('/'))
  await openTab(site.url('/list'))
  const page = await shared.page(site.url('/list'))
  await drawn(page)
  await page.click('select')
  await eventually(() => page.$('select:open').then(Boolean), true)
  const keys = await shared.browser.chromium.waitForTarget((target) => target.url().includes(extensionId))
  const hasKeysOfList = async () =>
    (await keys.worker())?.evaluate(
      `chrome.management.get('${listExtensionId}').then(({ enabled }) => enabled, () => false)`,
    )
  await eventually(hasKeysOfList, true)
  await pressUnheard('Control+F4')
  await shared.run((url) => testTabs.until(() => !testTabs.summary().join().includes(url)), site.url('/list'))
  await eventually(hasKeysOfList, false)
})

test('a window that is closed takes no tab away, whatever has the keyboard', async (t) => {
  const site = await startTestSite(t, {
    // As editors do that have a frame of their own.
    '/mail': `<body><script>
      const { contentDocument: mail } = document.body.appendChild(document.createElement('iframe'))
      mail.open()
      mail.write('<body contenteditable>')
      mail.close()
    </script>`,
    '/list': '<select><option>one<option>two</select>',
  })
  const profile = newProfile()
  for (const [path, pressed, expected] of [
    ['/mail', 'iframe', 'iframe'],
    ['/list', 'select', 'select:open'],
  ] as const) {
    const window = await TabsWindow.open(t, folder, { profile, urls: [site.url(path)] })
    await window.until(site.url(path))
    const page = await window.page(site.url(path))
    await drawn(page)
    await page.click(pressed)
    await page.waitForSelector(expected)
    await window.run(() => testTabs.until(() => testTabs.tabInFront().page?.hasKeyboard))
    await window.browser.window.close({ runBeforeUnload: true })
    await window.browser.closed
  }
  const again = await TabsWindow.open(t, folder, { profile })
  const tabs = await again.run(() => testTabs.summary()[0])
  assert.equal(tabs?.replaceAll(site.origin, ''), 'normal vexlan://home /mail [/list]')
})

test('each site has a size of its own, and the window keeps its one', async (t) => {
  const html = '<meta name="viewport" content="width=device-width">'
  const site = await startTestSite(t, { '/': html, '/next': html })
  const other = site.origin.replace('127.0.0.1', 'localhost')
  /** By how much the page finds room for, in a window of 1000 pixels. */
  const sizeBecomes = (percent: number) =>
    shared.run(async (wanted) => {
      const { page } = testTabs.tabInFront()
      const givesUpAt = performance.now() + 60_000
      for (;;) {
        const found = [innerWidth, await page?.evaluateJavascript('Math.round(100000 / innerWidth)')]
        if (found.join() === `1000,${wanted}`) return
        if (performance.now() > givesUpAt) throw new Error(`${found} instead of ${wanted}`)
      }
    }, percent)
  await shared.load(site.url('/'))
  await giveKeyboard()
  for (const key of ['Control++', 'Control+=', 'Control+-', 'Control+=']) await press(key)
  await sizeBecomes(120)
  await shared.load(`${other}/`)
  await sizeBecomes(100)
  await press('Control+-')
  await sizeBecomes(90)
  await shared.load(site.url('/next'))
  await sizeBecomes(120)

  await shared.run(() => {
    const tab = testTabs.tabInFront()
    tab.putToSleep()
    tab.openPage()
  })
  await sizeBecomes(120)
  await giveKeyboard()
  await press('Control+0')
  await sizeBecomes(100)
})

test('the size of a private page stays with its session and leaves no trace', async (t) => {
  const site = await startTestSite(t, { '/': '<title>private</title>', '/next': '<title>next</title>' })
  const secret = site.origin.replace('127.0.0.1', 'secret.localhost')
  const window = await TabsWindow.open(t, folder)
  const sizeAt = async (url: string) => {
    await window.load(url)
    return window.run(async () => {
      const { page } = testTabs.tabInFront()
      await testTabs.until(() => page?.getSettings().pageZoom === 1.5)
      return page?.getSettings().pageZoom
    })
  }
  await window.run(async (url) => {
    const { windows } = testTabs.store.get(testTabs.workspaceGraphProvider)
    const windowId = windows.find(({ type }) => type === 'private')?.id ?? ''
    await testTabs.openTab({ windowId, url, focus: true })
    await testTabs.untilShown(url)
    const { page } = testTabs.tabInFront()
    await page?.setSettings({ ...page.getSettings(), pageZoom: 1.5 })
  }, `${secret}/`)
  assert.equal(await sizeAt(`${secret}/next`), 1.5)
  await window.browser.close()
  const preferences = readFileSync(join(window.browser.profile.engine, 'Default', 'Preferences'), 'utf8')
  assert.doesNotMatch(preferences, /secret\.localhost/)
})

test('the wheel with Control and two fingers change the size of the page, never that of the window', async (t) => {
  const html = '<meta name="viewport" content="width=device-width"><p style="height:3000px">long'
  const site = await startTestSite(t, {
    '/': html,
    '/own': `${html}<script>
    addEventListener('wheel', (event) => event.preventDefault(), { passive: false })</script>`,
  })
  const { window } = shared.browser
  const session = await window.createCDPSession()
  await session.send('Emulation.setTouchEmulationEnabled', { enabled: true, maxTouchPoints: 2 })
  await shared.load(site.url('/'))
  const page = await shared.page(site.url('/'))
  const sizes = async () => [
    await window.evaluate(() => [innerWidth, visualViewport?.scale]),
    await page.evaluate(() => [innerWidth, Math.round((visualViewport?.scale ?? 0) * 2) / 2]),
  ]
  const place = { x: 500, y: 400 }

  await page.keyboard.down('Control')
  // The page is told of the key, and the wheel can turn before that.
  while (String(await sizes()) === '1000,1,1000,1') await page.mouse.wheel({ deltaY: -120 })
  await page.keyboard.up('Control')
  // The last turn may still be under way.
  while ((await page.evaluate(() => innerWidth)) !== 1000) await press('Control+0')

  const fingers = (distance: number) => [
    { ...place, x: place.x - distance, id: 0 },
    { ...place, x: place.x + distance, id: 1 },
  ]
  await session.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: fingers(50) })
  for (let distance = 50; distance <= 100; distance += 10)
    await session.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: fingers(distance) })
  await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await eventually(sizes, [
    [1000, 1],
    [1000, 2],
  ])

  const pinch = { ...place, gestureSourceType: 'mouse' } as const
  await session.send('Input.synthesizePinchGesture', { ...pinch, scaleFactor: 0.3 })
  await page.waitForFunction(() => visualViewport?.scale === 1)
  await shared.load(site.url('/own'))
  await session.send('Input.synthesizePinchGesture', { ...pinch, scaleFactor: 2 })
  assert.deepEqual(await sizes(), [
    [1000, 1],
    [1000, 1],
  ])
})

test('each press of the key closes a tab, however fast they come', async (t) => {
  const site = await startTestSite(t, Object.fromEntries([0, 1, 2, 3, 4, 5, 6].map((n) => [`/${n}`, `${n}`])))
  await shared.load(site.url('/0'))
  for (const path of ['/1', '/2', '/3', '/4', '/5', '/6']) await openTab(site.url(path))
  await Promise.all(Array.from({ length: 5 }, () => press('Control+w')))
  await tabsBecome(site.origin, ' [/1]')
})

test('letters for a field stand there as they were typed, whichever way each has come', async () => {
  const text = await shared.run(async () => {
    const field = document.createElement('input')
    document.body.append(field)
    field.focus()
    const keys = [...'bdca'].map((key) => ({ key, isShortcut: false, atMs: key.charCodeAt(0) }))
    // Pressed after the c, it has come first.
    keys.splice(2, 0, { key: 'Backspace', isShortcut: false, atMs: 'c'.charCodeAt(0) + 0.5 })
    for (const key of keys) testTabs.typeAhead(key)
    await testTabs.until(() => field.value.includes('a'))
    field.remove()
    return field.value
  })
  assert.equal(text, 'acd')
})

test('a hanging page keeps neither its tab nor the others', async (t) => {
  const hanging = Promise.withResolvers<void>()
  const site = await startTestSite(t, {
    '/': `<script>onload = () => setTimeout(() => {
      const request = new XMLHttpRequest()
      request.open('GET', '/last', false)
      request.send()
      for (;;);
    })</script>`,
    '/last': (_, response) => response.end(hanging.resolve()),
    '/calm': '<title>calm</title>',
  })
  await openTab(site.url('/calm'))
  const calm = await shared.page(site.url('/calm'))
  await openTab(site.url('/'))
  await hanging.promise
  const target = await shared.browser.chromium.waitForTarget(
    (candidate) => candidate.type() === 'service_worker' && candidate.url().startsWith('chrome-extension:'),
  )
  // As the engine does with a key of a real keyboard, before it gives it to the page.
  await (await target.worker())?.evaluate("chrome.commands.onCommand.dispatch('Control+W')")
  await tabsBecome(site.origin, '[/calm]')
  // They may have shared a process.
  assert.equal(await calm.title(), 'calm')
})
