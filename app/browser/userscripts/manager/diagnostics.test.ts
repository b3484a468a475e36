import assert from 'node:assert/strict'
import { test } from 'node:test'
import '../../../../tests/test_window.ts'
import type { FailedRun } from '../api/script_pages.ts'

const { currentTranslations, setAppLocale } = await import('../../../l10n/l10n.ts')
const { readUserScriptManifest } = await import('../../../userscripts/runtime/user_script_records.ts')
const { buildUserScriptDiagnostics } = await import('./diagnostics.ts')
const { isUserScriptLink, readScriptLink } = await import('./script_links.ts')

const manifest = (fields: object = {}) => readUserScriptManifest({ id: 'a', version: '', ...fields })
const failed: FailedRun = { scriptId: 'a', runAt: 'documentEnd', error: ' Error: x ' }

test('the worst of what is wrong with a script decides how it is shown', async () => {
  await setAppLocale('en')
  const texts = currentTranslations().browser.userScripts
  const runFailed = 'Failed to run on the current page. Other scripts remain unaffected.'
  const shown = (fields: object, runs: readonly FailedRun[] = []) => {
    const { severity, summary, entries } = buildUserScriptDiagnostics(manifest(fields), runs, texts) ?? {}
    return [severity, summary, entries?.map(({ stage, code, detail }) => `${stage} [${code}] ${detail}`)]
  }
  const missing = {
    health_status: 'pending_assets',
    diagnostic_code: 'missing_assets',
    diagnostic_message: 'url',
  }
  assert.deepEqual(shown({}), [undefined, undefined, undefined])
  assert.deepEqual(shown({}, [failed, failed]), [
    'error',
    runFailed,
    Array(2).fill('Page runtime (document_end) [runtime_error] Error: x'),
  ])
  const refused = { ...failed, error: 'Bad state: @connect does not allow a.test; declare @connect a.test' }
  assert.match(String(shown({}, [refused])[1]), /reach a\.test, .* add this line .*: \/\/ @connect a\.test$/)
  assert.deepEqual(shown(missing, [failed]), [
    'error',
    `${runFailed} · ${texts.diagnosticPendingAssetsSummary}`,
    ['Offline assets [missing_assets] url', 'Page runtime (document_end) [runtime_error] Error: x'],
  ])
  assert.deepEqual(shown({ health_status: 'pending_remote', path_label: ' https://a.test ' }), [
    'warning',
    texts.diagnosticPendingRemoteSummary,
    ['Remote fetch [missing_remote_source] https://a.test'],
  ])
  assert.deepEqual(shown({ has_draft: true })[0], 'warning')
  assert.deepEqual(shown({ health_status: 'new kind' }), [
    'error',
    texts.diagnosticErrorSummary,
    ['Catalog check [error] undefined'],
  ])
})

test('a link leads to a script by its path or the name of its file', () => {
  const cases: [string, string | undefined, boolean][] = [
    ['https://a.test/b.USER.JS', undefined, true],
    ['https://a.test/b.user.js?c=d', undefined, true],
    ['https://a.test/?b.user.js', undefined, false],
    ['https://a.test/raw', 'b.user.js', true],
    ['ftp://a.test/b.user.js', undefined, false],
    ['blob:https://a.test/1', 'b.user.js', false],
  ]
  assert.deepEqual(
    cases.map(([url, name]) => [url, name, isUserScriptLink(url, name)]),
    cases,
  )
  const links = [' https://a.test/b ', 'http://a.test/', 'https://u:p@a.test/', 'file:///a', 'a.test', '']
  assert.deepEqual(links.map(readScriptLink), [
    'https://a.test/b',
    'http://a.test/',
    ...Array(4).fill(undefined),
  ])
})
