import assert from 'node:assert/strict'
import { test } from 'node:test'
import { BrowserSiteSettingsChange, updateBrowserSiteSettings } from '../../../protocol/preferences.ts'
import type { PermissionResourceType } from '../../../protocol/web_view/web_view.ts'
import '../../../tests/test_window.ts'
import { store } from '../../platform/store.ts'
import { runPreferencesOperation } from '../../settings/preferences/preferences_operation.ts'
import { enterPrivateSession } from '../../webview/partitions.ts'
import { permissionDecision } from './permission_decisions.ts'
import {
  browserSiteSettingsProvider,
  browserSiteSettingsRepository,
  changeSiteSettings,
  defaultSiteSettings,
  desktopSiteChange,
  readSiteSettingsAgain,
  type SeenSite,
  siteOriginOf,
} from './site_settings.ts'

const change = BrowserSiteSettingsChange.of

test('settings belong to an origin, and only web sites have them', () => {
  const addresses = ['https://A.test:8443/x', ' http://a.test ', 'file:///a', 'vexlan://home', 'nonsense']
  assert.deepEqual(addresses.map(siteOriginOf), [
    'https://a.test:8443',
    'http://a.test',
    undefined,
    undefined,
    undefined,
  ])
})

test('a change shows at once, also when an older answer is still under way', async () => {
  const origin = 'https://a.test'
  const site = { origin, isPrivate: false }
  const shown = () => store.get(browserSiteSettingsProvider(site))
  const older = browserSiteSettingsRepository.load(site)
  await changeSiteSettings(site, change.camera({ permission: 'block' }))
  assert.equal((await older).outcome, 'success')
  assert.equal((await shown()).camera, 'block')

  await changeSiteSettings(site, desktopSiteChange(true, false))
  assert.deepEqual(
    { ...(await shown()) },
    { origin, desktop: true, camera: 'block', microphone: 'ask', location: 'ask' },
  )
  await changeSiteSettings(site, desktopSiteChange(true, true))
  assert.equal((await shown()).desktop, undefined, 'what the page is anyway is no choice of its own')
})

test('what is decided in a private tab counts in private tabs alone, until the last of them closes', async () => {
  const origin = 'https://b.test'
  const [common, secret] = [false, true].map((isPrivate) => ({ origin, isPrivate })) as [SeenSite, SeenSite]
  const shown = async (site: SeenSite) => {
    const { camera, location } = await store.get(browserSiteSettingsProvider(site))
    return { camera, location }
  }
  const session = enterPrivateSession()
  await changeSiteSettings(common, change.camera({ permission: 'block' }))
  await shown(secret)
  await changeSiteSettings(secret, change.location({ permission: 'allow' }))
  assert.deepEqual(await shown(secret), { camera: 'block', location: 'allow' })
  assert.deepEqual(await shown(common), { camera: 'block', location: 'ask' })
  session.leave()
  assert.deepEqual(await shown(secret), { camera: 'block', location: 'ask' })
})

test('what is blocked in an ordinary tab or on another device is blocked in every tab from then on', async () => {
  const origin = 'https://c.test'
  const sites = [false, true].map((isPrivate) => ({ origin, isPrivate }))
  const shown = () =>
    Promise.all(
      sites.map(async (site) => {
        const { camera, location } = await store.get(browserSiteSettingsProvider(site))
        return `${camera} ${location}`
      }),
    )
  assert.deepEqual(await shown(), ['ask ask', 'ask ask'])
  await changeSiteSettings({ origin, isPrivate: false }, change.camera({ permission: 'block' }))
  assert.deepEqual(await shown(), ['block ask', 'block ask'])

  const elsewhere = { origin, change: change.location({ permission: 'block' }) }
  await runPreferencesOperation(updateBrowserSiteSettings, elsewhere)
  readSiteSettingsAgain()
  assert.deepEqual(await shown(), ['block block', 'block block'])
})

test("a site's settings answer a request as a whole, or leave it to the person", () => {
  const settings = { ...defaultSiteSettings('https://a.test'), camera: 'allow', microphone: 'block' } as const
  const requests: PermissionResourceType[][] = [
    ['CAMERA', 'MIDI_SYSEX'],
    ['CAMERA', 'MICROPHONE'],
    ['MIDI_SYSEX'],
  ]
  assert.deepEqual(
    requests.map((resources) => permissionDecision(settings, resources)),
    ['GRANT', 'DENY', 'PROMPT'],
  )
  assert.equal(permissionDecision({ ...settings, microphone: 'ask' }, ['CAMERA', 'MICROPHONE']), 'PROMPT')
})
