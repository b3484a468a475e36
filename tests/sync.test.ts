/*
 * Plays sync in a browser window against a test server that each test starts for itself. `device`
 * prepares a profile on disk, opens a browser on it and signs in, then hands back the visitor's
 * steps along with its own for the sync panel and the PIN page. The first test has two devices
 * share one account, so its later checks rest on everything done earlier. The second fills the
 * account by protocol calls from a desk and lets one device fetch the result. Many steps wait for
 * something to appear or go, so their order keeps a test from acting too early.
 */
import assert from 'node:assert/strict'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { type TestContext, test } from 'node:test'
import { writePreference } from '../core/preferences/preferences.ts'
import { testCore } from '../core/runtime/test_core.ts'
import { openBrowser } from '../host/browser.ts'
import { openProfile } from '../host/profile.ts'
import { addBookmark } from '../protocol/bookmarks.ts'
import {
  extensionEngine,
  installExtensionPackage,
  readGivenExtensionPackage,
  saveExtensionRecord,
} from '../protocol/extensions.ts'
import { runBrowserSyncOnce, setupRemoteSyncVault } from '../protocol/sync.ts'
import { Handle } from '../protocol/wire/wire.ts'
import { packExtension } from '../server/extension_store/pack_extension.ts'
import { accountPerson, testServer } from './account_person.ts'
import { accountVisitor } from './account_visitor.ts'
import { startTestStore, testExtension } from './extension_packages.ts'
import { pressKey } from './person_keys.ts'
import { newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

const phone = { width: 430, height: 930 }
const desktop = { width: 1280, height: 800 }
/**
 * Also searched for in the server's files at the end of the first test, so it must not be a number
 * that could turn up there by chance.
 */
const pin = '194823'

type Server = Awaited<ReturnType<typeof testServer>>

interface DeviceOptions {
  readonly size?: typeof phone
  readonly services?: object
  readonly theme?: string
}

/** Somebody at one of their devices, signed in and with the account page in front. `bookmark` was there before. */
async function device(
  t: TestContext,
  server: Server,
  bookmark: string,
  { size = phone, services = {}, theme = '' }: DeviceOptions = {},
) {
  // The core fills the profile before the browser starts on it, so the browser finds the services,
  // theme and bookmark as if left from an earlier run.
  const profile = newProfile()
  const { support } = openProfile(profile)
  writeFileSync(join(support, 'services.json'), JSON.stringify(services))
  const { core, open, call } = testCore(support)
  await open()
  // An empty theme writes no preference. The second device of the first test depends on that: its
  // dark theme can then only have come by sync.
  if (theme !== '') writePreference(core.db(), 'themeMode', theme)
  await call(addBookmark, {
    bookmarks: Handle.standing('BrowserBookmarks'),
    url: `https://${bookmark.toLowerCase()}.test/`,
    title: bookmark,
  })
  core.close()
  const browser = await openTestBrowser(t, { size, profile })
  const { window } = browser
  const visitor = accountVisitor(window)
  await visitor.press('browser-home-account-button', 'browser-account-login-button')
  // The address is the same each time, so devices opened against one server share one account.
  await visitor.signIn(server, 'ann@example.com')
  const leaveAccount = async () => {
    await visitor.press('browser-account-page-close')
    await visitor.isGone('browser-page')
  }
  // Later names win: the browser's members override the visitor's, and those below override both.
  return {
    ...visitor,
    ...browser,
    leaveAccount,
    openPages: (urls: readonly string[]) => openBrowser({ profile, headless: true, urls: [...urls] }),
    /** From the account page, and back to where it was opened. */
    async syncAgain() {
      // Read before the press. Taken afterwards, it might already include a quick sync, and the
      // loop, which has no limit of its own, would wait for a change that never comes.
      const before = server.lastSyncAt()
      await visitor.press('browser-account-cloud-sync-dock', 'browser-cloud-sync-now')
      while (server.lastSyncAt() === before) await new Promise((resolve) => setTimeout(resolve, 20))
      await window.keyboard.press('Escape')
      await visitor.isGone('cloud-sync-panel')
      await leaveAccount()
    },
    async switchOn() {
      await visitor.press('browser-account-cloud-sync-dock', 'browser-cloud-sync-settings-switch')
      await visitor.sees('sync-pin-page')
    },
    /** On the keyboard, once the dots are empty. */
    async typePin(typed: string) {
      await window.waitForSelector('[data-testid="sync-pin-dots"][aria-valuenow="0"]')
      await window.keyboard.type(typed)
    },
    hasTheme: (theme: string) => window.waitForSelector(`[data-theme="${theme}"]`),
    hasSynced: () => visitor.sees('browser-account-cloud-sync-row', 'Synced'),
  }
}

test('what one device has sealed opens on another with the PIN, and wrong ones make everybody wait', async (t) => {
  const server = await testServer(t)
  const one = await device(t, server, 'Apples', { theme: 'dark' })
  await one.switchOn()
  await one.typePin(pin)
  await one.sees('sync-pin-page', 'Confirm sync PIN')
  // One digit off. After a mismatch the page starts over, so the PIN has to be entered twice more,
  // not just confirmed.
  await one.typePin('194824')
  await one.sees('sync-pin-page', 'The PINs do not match')
  await one.typePin(pin)
  await one.sees('sync-pin-page', 'Confirm sync PIN')
  await one.typePin(pin)
  await one.hasSynced()

  const other = await device(t, server, 'Pears', { size: desktop })
  // Nobody has to be quick enough for the wait, or to sit it out.
  await other.window.evaluate(() => {
    // Only this window's clock stands still. The wait on the server's side is ended separately
    // below, by `endPinWait`.
    const now = Date.now()
    Date.now = () => now
  })
  await other.switchOn()
  for (const wrong of ['000000', '111111', '222222']) {
    await other.typePin(wrong)
    await other.sees('sync-pin-page', 'The sync PIN is incorrect')
  }
  // Leaving the page and coming back must not clear the wait that the three wrong entries have
  // brought.
  await other.press('sync-pin-cancel')
  await other.switchOn()
  await other.sees('sync-pin-page', 'Please wait 15 seconds')
  await other.press('sync-pin-cancel')
  server.endPinWait()
  await other.window.evaluate(() => {
    // The clock jumps a minute past the frozen moment, well beyond the 15 seconds, and runs again
    // on `performance.now`, which was never replaced. Two seconds from here it reads the frozen
    // time plus 62,000 ms.
    const [later, begunAt] = [Date.now() + 60_000, performance.now()]
    Date.now = () => later + performance.now() - begunAt
  })
  await other.switchOn()
  await other.typePin(pin)
  await other.hasSynced()
  await other.hasTheme('dark')

  await other.press('browser-account-cloud-sync-dock', 'browser-cloud-sync-change-pin')
  // A wrong current PIN is reported only after the new one has been entered and confirmed, so all
  // three entries are needed to get the message.
  await other.typePin('000000')
  await other.sees('sync-pin-page', 'Set a 6-digit PIN')
  await other.typePin('271828')
  await other.sees('sync-pin-page', 'Confirm sync PIN')
  await other.typePin('271828')
  await other.sees('sync-pin-page', 'The current PIN is wrong')
  await other.press('sync-pin-current-again')
  await other.sees('sync-pin-page', 'Unlock your sync space')
  await other.press('sync-pin-cancel')
  await other.isGone('sync-pin-page')

  await other.leaveAccount()
  await other.sees('home-favorites', 'Apples')

  // The first device later has to count these five as 'Show All (5)'. The text typed into /form
  // must outlive both the restoring of the settings and a sync.
  const pages = ['/1', '/2', '/3', '/4', '/form']
  const site = await startTestSite(
    t,
    Object.fromEntries(pages.map((path) => [path, '<textarea></textarea>'])),
  )
  await other.openPages(pages.map(site.url))
  const form = await (await other.chromium.waitForTarget((each) => each.url() === site.url('/form'))).asPage()
  // Typed keys would go wherever the window's keyboard is.
  await (await form.waitForSelector('textarea'))?.evaluate((field) => {
    field.value = 'half a sentence'
  })
  await pressKey(other.window, 'Control+t')
  await other.press('settings', 'browser-settings-category-7')
  await other.press('browser-settings-reset', 'browser-settings-reset-confirm')
  // Shows that the restoring really took place. Without it, finding the first device still dark
  // later would prove nothing.
  await other.hasTheme('system')
  await other.window.waitForSelector('::-p-text(Browser settings restored)')
  await pressKey(other.window, 'Escape')
  await other.isGone('browser-settings-panel')
  await other.press('browser-home-account-button')
  await other.syncAgain()
  assert.equal(await form.$eval('textarea', ({ value }) => value), 'half a sentence')

  // Has to follow the other device's sync, which is what put its tabs and its bookmark within
  // reach.
  await one.syncAgain()
  // Whoever restores the settings does so for one device.
  await one.hasTheme('dark')
  await one.sees('cloud-tabs-show-all', 'Show All (5)')
  await pressKey(one.window, 'Control+Shift+o')
  await one.sees('browser-bookmarks-scroll', 'Pears')
  // In latin1 each byte becomes one character, so binary content cannot fail to decode and plain
  // words are found as they stand.
  const stored = readdirSync(server.folder).map((name) => readFileSync(join(server.folder, name), 'latin1'))
  // Something that must be readable comes first, so the searches below cannot succeed merely
  // because the wrong files were read.
  assert(stored.some((content) => content.includes('ann@example.com')))
  for (const word of [pin, 'Apples', 'pears.test']) {
    assert(!stored.some((content) => content.includes(word)), `the server knows ${word}`)
  }

  await other.press('browser-home-account-button', 'browser-account-cloud-sync-dock')
  await other.sees('browser-cloud-sync-status', 'Synced')
  // The session ends while the panel still says 'Synced'; the next press is what brings it to
  // light.
  server.endSessions()
  await other.press('browser-cloud-sync-now')
  // The account's page below greets nobody any longer without asking.
  await other.press('session-expired-dialog-later')
  await other.sees('browser-cloud-sync-now', 'Sign In or Register')
  await other.press('browser-cloud-sync-now')
  await other.sees('account-flow-email')
})

test('a new device fetches the extensions of another, with no more rights than they have there', async (t) => {
  const server = await testServer(t)
  const [allowed, asking] = [testExtension('settings'), testExtension('notes')]
  const store = await startTestStore(t, [allowed, asking])
  const desk = await accountPerson(t, server.address)
  await desk.start('register')
  await desk.typeEmail('ann@example.com')
  await desk.typeCode(server.codeFor('ann@example.com'))
  const manifest = JSON.parse(String(allowed.files['manifest.json']))
  for (const { id, name, files, keys } of [allowed, asking]) {
    const { token } = await desk.call(readGivenExtensionPackage, {
      content: packExtension(files, keys),
      language: 'en',
    })
    await desk.call(installExtensionPackage, { token })
    // Both are recorded as installed and enabled, but only the first is granted what its manifest
    // asks for. `host_permissions` may be missing there, while a missing `permissions` would make
    // the spread throw.
    const record = {
      ...{ id, name, sourceUrl: `${store.origin}/detail/${name}/${id}`, enabled: true },
      ...{ privateBrowsing: false, installed: true },
      grantedPermissions:
        id === allowed.id ? [...manifest.permissions, ...(manifest.host_permissions ?? [])] : [],
    }
    await desk.call(saveExtensionRecord, { engine: extensionEngine, record, reconciled: false })
  }
  const syncVault = Handle.standing('SyncVault')
  // The vault has to exist before the sync that fills it. The device later unlocks it with the
  // same PIN and shows the name given here.
  await desk.call(setupRemoteSyncVault, { syncVault, accountId: '1', pin })
  await desk.call(runBrowserSyncOnce, { syncVault, deviceName: 'the desk' })

  const here = await device(t, server, 'Pears', { services: { extensionStore: store.origin } })
  await here.switchOn()
  await here.typePin(pin)
  await here.hasSynced()
  await here.leaveAccount()
  await here.press('browser-bottom-bar-menu-trigger', 'extensions', 'browser-extension-library')
  // The granted extension arrives installed. The one without grants waits for an answer, and is
  // the single one counted as needing attention below.
  await here.sees('installed-extensions', manifest.name)
  await here.sees('pending-extensions', 'Permission needed')
  await here.press(`library-extension-${asking.id}`)
  await here.sees('browser-extension-details', 'Version 1.0')
  await here.window.keyboard.press('Escape')
  await here.isGone('browser-extension-details')

  await here.press('browser-extension-device')
  await here.press(`browser-extension-card-${allowed.id}`)
  await here.sees('browser-extension-other-devices', 'the desk')
  await here.window.keyboard.press('Escape')
  await here.isGone('browser-extension-details')
  await here.sees('browser-extension-attention', '1 cloud extensions need attention')
  await here.press('browser-extension-attention-retry', 'browser-extension-permission-allow')
  await here.isGone('browser-extension-attention')
  await here.sees(`browser-extension-card-${asking.id}`)
})
