import assert from 'node:assert/strict'
import { test } from 'node:test'
import '../../../tests/test_window.ts'
import { TestPage } from '../../userscripts/runtime/test_page.ts'

const { nativeCoreService } = await import('../../core_bridge/runtime/native_core_service.ts')
const { configureUserScriptRuntime, detachUserScriptRuntime } = await import(
  '../../userscripts/runtime/configure_page.ts'
)
const { installUserScriptBundle, installedSnapshot } = await import(
  '../../userscripts/runtime/injection_snapshot.ts'
)
const { ensureInjectionSnapshot } = await import('../../userscripts/runtime/refresh_scripts.ts')
const { extractReadableArticle, readArticle, readerExtractorScript } = await import('./readability_bridge.ts')

await nativeCoreService.ensureInitialized()
await ensureInjectionSnapshot()
const known = { url: 'https://tab.example/', title: 'Tab' }
const reply = { plainText: ' a ', renderedContent: 'a', isProbablyReaderable: false }

test('what a page does not tell of its article comes from the tab, and a nameless one is called by its address', () => {
  const { url, title, plainText, byline } = readArticle(reply, known)
  assert.deepEqual([url, title, plainText, byline], ['https://tab.example/', 'Tab', 'a', ''])
  assert.equal(readArticle({ ...reply, title: ' ' }, known).title, 'https://tab.example/')
})

const refused: [name: string, reply: object, message: RegExp][] = [
  ['no text at all', { ...reply, plainText: '' }, /未找到可阅读的正文/],
  ['the look of an article without its text', { isProbablyReaderable: true }, /没有可用的正文内容/],
  ['text that is not laid out', { ...reply, renderedContent: ' ' }, /没有可用的正文内容/],
  ['a number as title', { ...reply, title: 1 }, /title/],
]
for (const [name, value, message] of refused) {
  test(`a page with ${name} gives no article`, () => assert.throws(() => readArticle(value, known), message))
}

test('a page that closes ends the wait for its article', async () => {
  const page = new TestPage()
  configureUserScriptRuntime(page)
  const article = extractReadableArticle(page, known)
  detachUserScriptRuntime(page)
  await assert.rejects(article, /Page controller detached while waiting for document/)
})

test('the extractor stands by itself as one script, unless it is turned off', () => {
  const script = readerExtractorScript()
  assert.doesNotThrow(() => new Function(script))
  assert.doesNotMatch(script, /browser_page_identity:main/)
  const { bundle } = installedSnapshot()
  installUserScriptBundle({
    ...bundle,
    plugins: bundle.plugins.map((plugin) => ({ ...plugin, enabled: false })),
  })
  assert.throws(readerExtractorScript, /The reader extractor is unavailable/)
})
