import assert from 'node:assert/strict'
import { test } from 'node:test'
import { changedEffects, webViewSettings } from '../../../protocol/web_view/web_view.ts'
import '../../../tests/test_window.ts'
import { store } from '../../platform/store.ts'
import { savePreference } from '../../settings/preferences/preference_store.ts'
import { desktopLayoutProvider } from '../user_agent/user_agent.ts'
import { resolvedWebViewSettings } from './web_view_settings.ts'

test('a new view starts with what the person chose, and only what changed is applied anew', async () => {
  const before = resolvedWebViewSettings()
  assert.equal(before.mixedContentMode, undefined, 'the engine decides about mixed content')

  await savePreference('webviewJsEnabled', false)
  await savePreference('webviewThirdPartyCookiesEnabled', false)
  await savePreference('webviewAllowsLinkPreview', false)
  const after = resolvedWebViewSettings()
  assert.deepEqual([...changedEffects(before, after)], ['scripts', 'thirdPartyCookies'])

  await savePreference('userAgent', 'compatible')
  const compatible = resolvedWebViewSettings()
  assert.deepEqual([...changedEffects(after, compatible)], ['userAgent'])
  store.set(desktopLayoutProvider, true)
  const desktop = resolvedWebViewSettings()
  assert.deepEqual([...changedEffects(compatible, desktop)], ['metrics', 'userAgent'])
  assert.equal(desktop.useWideViewPort, false, 'beside other things a page fits itself to its place')
})

test('frames hold web pages and what the page itself made', () => {
  const refused = new RegExp(resolvedWebViewSettings().regexToCancelSubFramesLoading as string)
  const addresses = [
    'https://a.test/',
    'about:blank',
    'data:,x',
    'blob:https://a.test/1',
    'file:///etc/hosts',
    'foo:x',
  ]
  assert.deepEqual(
    addresses.filter((address) => refused.test(address)),
    ['file:///etc/hosts', 'foo:x'],
  )
})

test('an option given as absent is absent; only the smallest font keeps its size', () => {
  const { javaScriptEnabled, minimumFontSize, defaultFontSize } = webViewSettings({
    javaScriptEnabled: undefined,
    minimumFontSize: undefined,
  })
  assert.deepEqual([javaScriptEnabled, minimumFontSize, defaultFontSize], [undefined, 8, 16])
})
