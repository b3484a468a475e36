import assert from 'node:assert/strict'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { setTimeout as pause } from 'node:timers/promises'
import { readLostData } from '../core/rescue/lost_data.ts'
import { readNotedPlaces } from '../core/rescue/tree_places.ts'
import { Database } from '../core/runtime/database.ts'
import type { Browser } from '../host/browser.ts'
import { takePicture } from '../host/picture.ts'
import { eventually } from './eventually.ts'
import { pressKey } from './person_keys.ts'
import { clickOn, element, newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

/** Everything that stood in the window while it loaded again: one entry a change, with the theme of that moment. */
async function looksWhileLoading({ window, reload }: Browser): Promise<string[]> {
  await window.evaluateOnNewDocument(() => {
    const looks: string[] = []
    Object.assign(globalThis, { looks })
    new MutationObserver(() => {
      const text = document.getElementById('root')?.textContent
      if (text)
        looks.push(`${document.documentElement.dataset.theme} ${document.documentElement.lang} ${text}`)
    }).observe(document, { childList: true, subtree: true, characterData: true })
  })
  await reload()
  await window.waitForSelector('[data-startup="ready"]')
  return window.evaluate(() => (globalThis as unknown as { looks: string[] }).looks)
}

test('the first frame has the chosen language and theme', async (t) => {
  const profile = newProfile()
  const first = await openTestBrowser(t, { profile })
  for (const look of await looksWhileLoading(first)) assert.match(look, /^system en .*Start Page/)
  const press = async (key: string) => {
    const found = await element(first.window, key)
    // A page of the settings comes in from the side.
    await first.window.waitForFunction(
      (wanted) => {
        const { left = 0, top = 0, width = 0, height = 0 } = wanted?.getBoundingClientRect() ?? {}
        return wanted?.contains(document.elementFromPoint(left + width / 2, top + height / 2))
      },
      {},
      found,
    )
    await found?.click()
  }
  await press('settings')
  await press('browser-settings-category-1')
  await press('browser-settings-field-language-trigger')
  await press('browser-settings-field-language-option-AppLanguagePreference.zh')
  // The window is drawn anew in the other language.
  await first.window.waitForSelector('html[lang=zh-CN]')
  await press('browser-settings-category-2')
  await press('browser-settings-field-theme_mode-trigger')
  await press('browser-settings-field-theme_mode-option-ThemeMode.dark')
  await first.window.waitForSelector('html[data-theme=dark]')
  await first.close()

  const second = await openTestBrowser(t, { profile })
  const looks = await looksWhileLoading(second)
  assert.ok(looks.length > 0)
  for (const look of looks) assert.match(look, /^dark zh-CN .*起始页/)
  const titleBar = await second.window.$eval('meta[media="all"]', (meta) => meta.getAttribute('content'))
  assert.equal(titleBar, '#1a1a1c')
})

test('the address field stands open from the first frame on, nothing fades, and it has what was typed before', async (t) => {
  const { window, reload } = await openTestBrowser(t)
  await window.evaluateOnNewDocument(() => {
    const frames = new Set<string>()
    Object.assign(globalThis, { frames })
    document.startViewTransition = () => {
      throw new Error('the start fades')
    }
    const look = () => {
      const field = document.querySelector('[role=combobox]')
      const { left, width } = field?.getBoundingClientRect() ?? {}
      if (field) frames.add(`${left} ${width} ${document.activeElement === field}`)
      requestAnimationFrame(look)
    }
    look()
    addEventListener('DOMContentLoaded', () => {
      for (const key of 'vex')
        document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
    })
  })
  await reload()
  const field = await element(window, 'browser-desktop-address-field')
  await field?.type('lan')
  await eventually(
    () => window.$eval('[role=combobox]', (input) => (input as HTMLInputElement).value),
    'vexlan',
  )
  const frames = await window.evaluate(() => [...(globalThis as unknown as { frames: string[] }).frames])
  assert.equal(frames.length, 1, frames.join())
  assert.match(frames[0] ?? '', /true$/)
})

const unusableDatabases = [
  {
    name: 'damaged',
    reason: 'The file is damaged.',
    write: (path: string) => writeFileSync(path, 'no database at all. '.repeat(400)),
  },
  {
    name: 'written by a newer version',
    reason: 'It was written by a newer version of Vexlan.',
    write(path: string) {
      const db = new Database(path)
      db.execute('PRAGMA user_version = 900')
      db.close()
    },
  },
]
for (const { name, reason, write } of unusableDatabases) {
  test(`data that is ${name}: the reason, a retry that fails again, and Clear Data that helps`, async (t) => {
    const profile = newProfile()
    const support = join(profile, 'support')
    mkdirSync(support)
    write(join(support, 'vexlan.sqlite'))
    writeFileSync(join(support, 'onboarding_completion.json'), '{}')

    const { window } = await openTestBrowser(t, { profile })
    const message = () => window.$eval('[role="alert"]', (alert) => alert.textContent)
    const expected = `Cannot open data on this device. Try again: ${reason}`
    await eventually(message, expected)
    await clickOn(window, 'retry-app-startup')
    await eventually(message, expected)

    await clickOn(window, 'clear-local-data')
    await clickOn(window, 'confirm-clear-local-data')
    await window.waitForSelector('[data-startup="ready"]')
    assert.equal(readFileSync(join(support, 'onboarding_completion.json'), 'utf8'), '{}')
    assert.ok(existsSync(join(support, 'vexlan.sqlite')))
  })
}

test('a picture of a start for an address shows its page in place', async (t) => {
  const site = await startTestSite(t, {
    '/': (_, response) => {
      response.writeHead(200, { 'content-type': 'text/html' }).write('<title>Red</title>')
      setTimeout(() => response.end('<body style="background: red">'), 500)
    },
  })
  const size = { width: 430, height: 930 }
  const { window } = await openTestBrowser(t, { urls: [site.url('/')], size, movesAsForPeople: true })
  const picture = Buffer.from(await takePicture(window)).toString('base64')
  const colours = await window.evaluate(async (base64) => {
    const bytes = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0))
    const image = await createImageBitmap(new Blob([bytes]))
    const canvas = new OffscreenCanvas(image.width, image.height).getContext('2d')
    canvas?.drawImage(image, 0, 0)
    const places = [
      [4, 4],
      [425, 4],
      [4, 850],
    ] as const
    return places.map(([x, y]) => canvas?.getImageData(x, y, 1, 1).data.slice(0, 3).join())
  }, picture)
  assert.deepEqual(colours, ['255,0,0', '255,0,0', '255,0,0'])
})

test('a damaged page of the database costs what stood on it, and the person hears of it once', async (t) => {
  const profile = newProfile()
  const path = join(profile, 'support', 'vexlan.sqlite')
  const first = await openTestBrowser(t, { profile })
  await clickOn(first.window, 'settings')
  await clickOn(first.window, 'settings-theme-dark')
  await first.window.waitForSelector('html[data-theme=dark]')
  await first.close()
  const { bookmark_node: page = 0 } = readNotedPlaces(path)?.roots ?? {}
  writeFileSync(path, readFileSync(path).fill(0xff, (page - 1) * 4096, page * 4096))

  const second = await openTestBrowser(t, { profile })
  await second.window.waitForSelector('html[data-theme=dark]')
  await clickOn(second.window, 'explain-lost-data')
  await second.window.waitForSelector('::-p-text(Lost: bookmarks)')
  await clickOn(second.window, 'confirm-lost-data')
  const db = new Database(path)
  t.after(() => db.close())
  while (readLostData(db).gone.length > 0) await pause(20)
})

test('damage that is met in the middle holds up the page that meets it, and the person hears of it then', async (t) => {
  const profile = newProfile()
  const path = join(profile, 'support', 'vexlan.sqlite')
  await (await openTestBrowser(t, { profile })).close()
  const db = new Database(path)
  // The latest stand on the last page.
  for (let id = 1; id <= 300; id++) {
    const visit = [`https://site.example/${id}`, `Visit ${id}`, Date.now() - 400 + id]
    db.run('INSERT INTO visit (url, title, visited_at_ms) VALUES (?, ?, ?)', ...visit)
  }
  const pages = db.all<{ name: string; page: number }>(
    "SELECT name, max(pageno) AS page FROM dbstat WHERE name IN ('visit', 'visit_by_url') GROUP BY name",
  )
  db.close()
  const bytes = readFileSync(path)
  for (const { page } of pages) bytes.fill(0xff, (page - 1) * 4096, page * 4096)
  writeFileSync(path, bytes)

  const { window } = await openTestBrowser(t, { profile })
  assert.equal(await window.$('[data-testid="explain-lost-data"]'), null)
  await pressKey(window, 'Control+H')
  await clickOn(window, 'explain-lost-data')
  await window.waitForSelector('::-p-text(Lost in part: history)')
  await clickOn(window, 'confirm-lost-data')
  await window.waitForSelector('::-p-text(Visit 2)')
})
