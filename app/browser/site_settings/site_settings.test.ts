import assert from 'node:assert/strict'
import { test } from 'node:test'
import { BrowserSiteSettingsChange } from '../../../protocol/preferences.ts'
import type { PermissionResourceType } from '../../../protocol/web_view/web_view.ts'
import '../../../tests/test_window.ts'
import { store } from '../../platform/store.ts'
import { permissionDecision } from './permission_decisions.ts'
import {
  browserSiteSettingsProvider,
  browserSiteSettingsRepository,
  changeSiteSettings,
  defaultSiteSettings,
  desktopSiteChange,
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
  const shown = () => store.get(browserSiteSettingsProvider(origin))
  const older = browserSiteSettingsRepository.load(origin)
  await changeSiteSettings(origin, change.camera({ permission: 'block' }))
  assert.equal((await older).outcome, 'success')
  assert.equal((await shown()).camera, 'block')

  await changeSiteSettings(origin, desktopSiteChange(true, false))
  assert.deepEqual(
    { ...(await shown()) },
    { origin, desktop: true, camera: 'block', microphone: 'ask', location: 'ask' },
  )
  await changeSiteSettings(origin, desktopSiteChange(true, true))
  assert.equal((await shown()).desktop, undefined, 'what the page is anyway is no choice of its own')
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
