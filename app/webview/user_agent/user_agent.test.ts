import assert from 'node:assert/strict'
import { test } from 'node:test'
import '../../../tests/test_window.ts'
import { store } from '../../platform/store.ts'
import { savePreference } from '../../settings/preferences/preference_store.ts'
import { installUserScriptBundle } from '../../userscripts/runtime/injection_snapshot.ts'
import { buildUserAgent } from './build_user_agent.ts'
import { desktopLayoutProvider, resolveUserAgent } from './user_agent.ts'

const chrome = 'AppleWebKit/537.36 (KHTML, like Gecko) Chrome/156.0.0.0 Safari/537.36'

test('a page view names itself as a phone or as this very desktop browser', () => {
  const windows = `Mozilla/5.0 (Windows NT 10.0; Win64; x64) ${chrome} Edg/156.0.0.0`
  const headless = `Mozilla/5.0 (X11; Linux x86_64) ${chrome.replace('Chrome', 'HeadlessChrome')}`
  const phone = `Mozilla/5.0 (Linux; Android) ${chrome.replace('Safari', 'Mobile Safari')}`
  assert.deepEqual(
    [windows, headless].map((baseline) => [
      buildUserAgent(baseline, 'desktop'),
      buildUserAgent(baseline, 'mobile'),
    ]),
    [
      [windows, phone],
      [`Mozilla/5.0 (X11; Linux x86_64) ${chrome}`, phone],
    ],
  )
  assert.equal(
    buildUserAgent('', 'compatible'),
    'Mozilla/5.0 (Linux; Android 10; K) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/144.0.0.0 Mobile Safari/537.36',
  )
})

test("a site's own choice comes before a plugin's wish, and that before the browser's layout", async () => {
  const resolved = (url: string, desktopSite?: boolean) => {
    const { mode, contentMode } = resolveUserAgent({ url, desktopSite })
    return `${mode} ${contentMode}`
  }
  const plugin = { id: 'wide', version: '1', commands: undefined, settingsSchemaJson: undefined, config: {} }
  const script = {
    key: 'main',
    runAt: 'documentEnd',
    source: '',
    requestDesktopUserAgent: true,
    urlPatterns: ['(', '^https://wide\\.test/$'],
    excludePatterns: [],
  } as const
  installUserScriptBundle({
    host: { installScript: '', probeScript: '', debugOverlayScript: '' },
    plugins: [
      { ...plugin, enabled: true, scripts: [script] },
      { ...plugin, enabled: false, scripts: [{ ...script, urlPatterns: ['.'] }] },
    ],
  })

  const sites = ['https://wide.test', 'https://a.test/', 'file://wide.test/']
  const answers = () => sites.map((url) => [resolved(url), resolved(url, true), resolved(url, false)])
  const [onDesktop, phone] = ['desktop DESKTOP', 'mobile MOBILE']
  assert.deepEqual(answers(), [
    ['desktop MOBILE', onDesktop, phone],
    [phone, onDesktop, phone],
    [phone, onDesktop, phone],
  ])

  store.set(desktopLayoutProvider, true)
  await savePreference('userAgent', 'compatible')
  const compatible = 'compatible MOBILE'
  assert.deepEqual(answers(), Array(3).fill([onDesktop, onDesktop, compatible]))
})
