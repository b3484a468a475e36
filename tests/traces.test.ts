import assert from 'node:assert/strict'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { Database } from '../core/runtime/database.ts'
import { element, newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

const searched = 'zwiebelquark'
const read = 'murmelgneis'

const page = `<title>${read}</title><h1>${read}</h1><script src="/${read}.js"></script><script>
  console.error('${read}')
  document.title += new URLSearchParams(location.search).get('q')
  fetch('/${read}').then((answer) => answer.json())
  throw new Error('${read}')
</script>`

/** The files of a profile in which one of the words stands, by the folder that says what they are. */
function placesOfWords(profile: string): string[] {
  const files = readdirSync(profile, { recursive: true, withFileTypes: true }).filter((entry) =>
    entry.isFile(),
  )
  const withWord = files
    .map(({ parentPath, name }) => join(parentPath, name))
    .filter((path) => [searched, read].some((word) => readFileSync(path).includes(word)))
    .map((path) => relative(profile, path))
  return [...new Set(withWord.map((path) => /vexlan\.sqlite|Cache/.exec(path)?.[0] ?? path))].sort()
}

test('what was searched and read stands in the database and the cache alone, and nowhere after Clear Data', async (t) => {
  const site = await startTestSite(t, {
    [`/${read}`]: (_, response) => {
      response.writeHead(200, { 'content-type': 'text/html', 'cache-control': 'max-age=3600' })
      response.end(page)
    },
  })
  const profile = newProfile()
  const support = join(profile, 'support')
  const first = await openTestBrowser(t, { profile, urls: [site.url(`/${read}?q=${searched}`)] })
  const logged = () => readFileSync(join(support, 'logs/events/events.jsonl'), 'utf8')
  // The last of three is that of an answer, and comes after everything else.
  while (logged().split('webview.console').length < 4) await sleep(20)
  await first.close()
  assert.match(logged(), /"url":"http:\/\/site-1"/, 'the load can be followed')
  assert.deepEqual(placesOfWords(profile), ['Cache', 'vexlan.sqlite'])

  const db = new Database(join(support, 'vexlan.sqlite'))
  db.execute('PRAGMA user_version = 900')
  db.close()
  writeFileSync(join(support, 'browser-ai-enabled.txt'), 'false')
  writeFileSync(join(support, 'privacyReportHistory.txt'), `{"sources":{"a":5},"blocks":{"${Date.now()}":5}}`)
  writeFileSync(
    join(support, 'browser-certificate-trust.txt'),
    `[{"host":"${read}","certificateDer":"AA=="}]`,
  )
  const second = await openTestBrowser(t, { profile })
  await (await element(second.window, 'clear-local-data'))?.click()
  await (await element(second.window, 'confirm-clear-local-data'))?.click()
  await second.window.waitForSelector('[data-startup="ready"]')
  await second.close()
  assert.deepEqual(placesOfWords(profile), [])
  const kept = (name: string) => readFileSync(join(support, `${name}.txt`), 'utf8')
  assert.equal(kept('browser-ai-enabled'), 'true')
  assert.equal(kept('privacyReportHistory'), '{"sources":{},"blocks":{}}')
  assert.doesNotMatch(logged(), /site-1/)
})
