import assert from 'node:assert/strict'
import { rmSync } from 'node:fs'
import { after, test } from 'node:test'
import { buildTestWindow } from './build_test_window.ts'
import type { TestPanels } from './extension_families_window.tsx'
import { startTestStore, testExtension } from './extension_packages.ts'
import type { TestExtensions } from './extensions_window.ts'
import { newProfile } from './test_browser.ts'
import { startTestSite } from './test_site.ts'
import { TabsWindow } from './test_tabs.ts'

declare const testExtensions: TestExtensions
declare const testPanels: TestPanels

const folder = await buildTestWindow('tests/extension_families_window.tsx')
after(() => rmSync(folder, { recursive: true }))

async function openWith(t: Parameters<typeof startTestStore>[0], ...names: readonly string[]) {
  const extensions = names.map(testExtension)
  const store = await startTestStore(t, extensions)
  const tabs = await TabsWindow.open(folder, { profile: newProfile() })
  t.after(() => tabs.browser.close())
  await tabs.browser.window.waitForSelector('[data-extensions="ready"]')
  for (const { id } of extensions)
    await tabs.run((url, of) => testExtensions.install(url, of), store.packageUrl(id), id)
  return { tabs, ids: extensions.map(({ id }) => id) }
}

test('an extension works with windows, cookies, bookmarks, downloads and the rights that it asks for', async (t) => {
  const site = await startTestSite(t, {
    '/desk': (_, response) => {
      response.writeHead(200, {
        'content-type': 'text/html',
        'set-cookie': 'person=ann; HttpOnly; SameSite=Strict',
      })
      response.end('<!doctype html><title>Work at the desk</title>')
    },
    '/me': ({ headers }, response) => response.end(headers.cookie),
    '/file': (_, response) => response.end('four'),
  })
  const { tabs, ids } = await openWith(t, 'workbench')
  const [id] = ids as [string]
  await tabs.load(site.url('/desk'))
  const ask = (step: string) => tabs.run((of, name) => testPanels.ask(of, name), id, step)

  assert.deepEqual(await ask('windows'), [[[true, false, ['/desk']]], 1, 1, 'No browser window 1000001.'])
  assert.deepEqual(await ask('cookies'), [
    'ann',
    true,
    'person=ann',
    ['note', 'person'],
    null,
    'No host permissions for cookies at url: "https://elsewhere.invalid/".',
  ])
  assert.deepEqual(await ask('bookmarks'), [
    1,
    ['Work at the desk'],
    'A nonempty bookmark folder requires removeTree',
    0,
    'Renamed',
  ])
  assert.deepEqual(await ask('downloads'), ['complete', 4, 'notes.txt', true])
  const allowing = tabs.browser.window
    .waitForSelector('[data-testid="browser-extension-permission-allow"]')
    .then((button) => button?.click())
  assert.deepEqual(await ask('permissions'), [
    true,
    'Only permissions specified in the manifest may be requested.',
    true,
    true,
    true,
    false,
    'You cannot remove required permissions.',
  ])
  await allowing
})
