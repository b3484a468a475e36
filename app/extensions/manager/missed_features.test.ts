import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { WebExtensionIssue } from '../../../protocol/extensions.ts'
import { executionStatusOf } from './execution_report.ts'
import { missedFeature } from './missed_features.ts'

const missing = (relatedApi: string): WebExtensionIssue => ({
  stage: 'api',
  severity: 'unsupported',
  code: 'api_unavailable',
  message: '',
  relatedApi,
  impact: 'featureUnavailable',
  count: undefined,
})

test('only what a person would miss limits an extension, and is said in words', () => {
  const said = Object.fromEntries(
    [
      'chrome_url_overrides.newtab',
      'proxy',
      'history.search',
      'tabs.discard',
      'webNavigation',
      // It may never use it.
      'history',
      'action.setBadgeTextColor',
      'fontSettings',
    ].map((api) => [api, missedFeature(missing(api))]),
  )
  assert.deepEqual(said, {
    'chrome_url_overrides.newtab': '在这里无法替换新标签页。',
    proxy: '在这里无法更改浏览器的网络连接方式。',
    'history.search': '在这里无法读取和更改浏览历史。',
    'tabs.discard': '在这里无法让标签页休眠。',
    webNavigation: '在这里无法在你打开网页时自动察觉。',
    history: undefined,
    'action.setBadgeTextColor': undefined,
    fontSettings: undefined,
  })
  assert.deepEqual(
    [['fontSettings'], ['fontSettings', 'proxy']].map((apis) => executionStatusOf(apis.map(missing))),
    ['verified', 'degraded'],
  )
})
