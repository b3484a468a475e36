import assert from 'node:assert/strict'
import { test } from 'node:test'
import { setAppLocale } from '../../l10n/l10n.ts'
import {
  displayName,
  readPagePlugin,
  readUserScriptManifest,
  readUserScriptUpdateReport,
} from './user_script_records.ts'

const manifest = { id: 'dark', version: '' }

test('a health that this version does not know reads as an error, never as healthy', () => {
  const healthOf = (health_status: unknown) =>
    readUserScriptManifest({ ...manifest, health_status }).healthStatus
  assert.deepEqual(['', null, 'healthy', 'pending_assets', 'toString', 'new'].map(healthOf), [
    'healthy',
    'healthy',
    'healthy',
    'pendingAssets',
    'error',
    'error',
  ])
})

test('a script is named in the language in use, else by its own name, else by its id', async () => {
  const localized = readUserScriptManifest({
    ...manifest,
    display_name: 'dark-mode',
    localized_names: { en: 'Dark mode', 'zh-cn': '深色模式' },
  })
  const plain = readUserScriptManifest({ ...manifest, display_name: 'dark-mode' })
  const names = () => [localized, plain, readUserScriptManifest(manifest)].map(displayName)
  await setAppLocale('en')
  assert.deepEqual(names(), ['Dark mode', 'dark-mode', 'dark'])
  await setAppLocale('zh')
  assert.deepEqual(names(), ['深色模式', 'dark-mode', 'dark'])
})

const script = { key: 'main', run_at: 'document_end', source: '' }
const plugin = { id: 'p', version: '1', scripts: [script] }
const report = { checked: 1, updated: 0, skipped: 0, failures: [{ id: 'a', message: 'gone' }] }
const broken: [name: string, read: (value: unknown) => unknown, value: unknown][] = [
  ['a manifest without an id', readUserScriptManifest, { version: '1' }],
  ['a manifest with a mistyped field that is not kept', readUserScriptManifest, { ...manifest, category: 1 }],
  [
    'a script that runs at an unknown time',
    readPagePlugin,
    { ...plugin, scripts: [{ ...script, run_at: 'later' }] },
  ],
  [
    'a plugin with one number among its patterns',
    readPagePlugin,
    { ...plugin, scripts: [{ ...script, url_patterns: [1] }] },
  ],
  ['a report without its skipped scripts', readUserScriptUpdateReport, { ...report, skipped: undefined }],
  [
    'a report with a failure that says nothing',
    readUserScriptUpdateReport,
    { ...report, failures: [{ id: 'a' }] },
  ],
]
for (const [name, read, value] of broken) {
  test(`${name} fails the whole answer`, () => assert.throws(() => read(value)))
}
